import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import {
  Button,
  Callout,
  Icon,
  Modal,
  ModalBody,
  ModalHeader,
  ModalSection,
  Select,
  Spinner,
} from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { SkillDocument, SkillLibraryItem } from '../../../api/coding/records/skills'
import { useLast } from '../../../../lib/use-last'
import { useLoad } from '../../../components/common/use-load'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { visibleText } from '../../../lib/hidden-characters'
import { parseSkillFrontMatter } from './front-matter'
import { skillKindLabel, skillSourceName } from './palette-items'
import './skill-dialog.css'

interface SkillDetailDialogProps {
  /** The dialog is open as long as there is one. */
  readonly item: SkillLibraryItem | null
  readonly onClose: () => void
}

export function SkillDetailDialog({ item, onClose }: SkillDetailDialogProps) {
  const shown = useLast(item)
  return (
    <Modal
      open={item !== null}
      onClose={onClose}
      size="md"
      maxHeight="min(760px, 88vh)"
      labelledBy="skill-detail-title"
    >
      {shown && <SkillDetail key={shown.id} item={shown} onClose={onClose} />}
    </Modal>
  )
}

interface SkillDetailProps {
  readonly item: SkillLibraryItem
  readonly onClose: () => void
}

function SkillDetail({ item, onClose }: SkillDetailProps) {
  const t = useTexts('code')
  const [isSource, setIsSource] = useState(false)
  const { document, isLoading, error, choose, retry } = useSkillDocument(item.id)
  const version = item.version?.slice(0, 8)
  return (
    <>
      <ModalHeader
        id="skill-detail-title"
        title={item.name || t('skills.kind.skill')}
        subtitle={[skillSourceName(item), skillKindLabel(item.kind), version]
          .filter(Boolean)
          .join(' · ')}
        onClose={onClose}
        right={
          document &&
          !isLoading && (
            <Button variant="subtle" size="sm" onClick={() => setIsSource(!isSource)}>
              {t(isSource ? 'skillDetail.rendered' : 'skillDetail.viewSource')}
            </Button>
          )
        }
      />
      {document && !error && (
        <ModalSection flush>
          <div className="skill-files">
            <Icon of={item.kind === 'skill' ? 'cube' : 'code'} size={14} />
            {document.files.length > 1 ? (
              <Select
                variant="quiet"
                menuLabel={t('skillDetail.files')}
                ariaLabel={t('personalSkill.import.fileAriaLabel')}
                value={document.selected_path}
                options={document.files.map((path) => ({ value: path, label: path }))}
                onValueChange={choose}
              />
            ) : (
              <code>{document.selected_path}</code>
            )}
            {isLoading && <Spinner />}
          </div>
        </ModalSection>
      )}
      <ModalBody>
        {isLoading && !document && (
          <output className="skill-wait">
            <Spinner /> {t('personalSkill.loading')}
          </output>
        )}
        {error && (
          <Callout
            variant="danger"
            actions={
              <Button size="sm" onClick={retry}>
                {t('personalSkill.tryAgain')}
              </Button>
            }
          >
            {error}
          </Callout>
        )}
        {document && !error && <SkillText document={document} isSource={isSource} />}
      </ModalBody>
    </>
  )
}

interface SkillTextProps {
  readonly document: SkillDocument
  readonly isSource: boolean
}

function SkillText({ document, isSource }: SkillTextProps) {
  const content = visibleText(document.content)
  if (isSource) return <pre className="skill-source">{content}</pre>
  const { metadata, body } = parseSkillFrontMatter(content)
  return (
    <>
      {metadata.length > 0 && (
        <dl className="skill-front">
          {metadata.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      <div className="skill-text">
        <MarkdownContent
          id={`skill-document-${document.item.id}-${document.selected_path}`}
          text={body}
          complete
          enableForms={false}
          enableCharts={false}
          isAssistant={false}
        />
      </div>
    </>
  )
}

/** One file of a skill at a time. The server picks the first. */
function useSkillDocument(itemId: string) {
  const t = useTexts('code')
  const [path, choose] = useState<string>()
  const { value, error, isLoading, reload } = useLoad(itemId, path ?? '', () =>
    codingApi.skillDocument(itemId, path),
  )
  const hasFailed = !isLoading && error !== undefined
  return {
    document: value,
    isLoading,
    error: hasFailed ? messageOf(error, t('skillDetail.loadFailed')) : undefined,
    choose,
    retry: reload,
  }
}
