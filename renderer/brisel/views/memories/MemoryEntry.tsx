/*
 * Draws a single memory entry in one of two forms: rendered markdown with edit and delete buttons,
 * or a text field with cancel and save. Whether the draft is null decides both the buttons in the
 * header and the body, so the two halves cannot disagree. The component keeps no state. The draft
 * and the saving flag come in as props, while the buttons and the field call functions of the
 * memories module, which change the store there.
 */
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Textarea } from '../../../ui'
import { ResourceAttribution } from '../../components/collection/ResourceAttribution'
import { MarkdownContent } from '../../components/markdown/MarkdownContent'
import { memoryCategoryTitle, type MemoryFile } from '../../lib/memory-files'
import { hasCapability } from '../../lib/shared-items'
import { cancelEdit, editMemory, forgetMemory, keepMemory, writeMemory } from './memories'
import { useScopeLabel } from './use-scope-label'
import './memories.css'

interface MemoryEntryProps {
  /**
   * The body shows its content, or its preview when the content is empty.
   */
  readonly file: MemoryFile
  /**
   * Null means reading. An empty string is still a draft, so a person who deletes all the text
   * stays in the field.
   */
  readonly draft: string | null
  readonly isSaving: boolean
}

/** One entry, as the agent reads it, or while it is being written. */
export function MemoryEntry({ file, draft, isSaving }: MemoryEntryProps) {
  const name = memoryCategoryTitle(file.category)
  const scope = useScopeLabel(file)
  return (
    <article className="memory">
      <header ref={bringIntoView}>
        <div className="grow">
          <h2>{name}</h2>
          <div className="memory-facts">
            <span>{scope}</span>
            <ResourceAttribution resource={file} />
          </div>
        </div>
        {draft === null ? (
          <ReadActions file={file} />
        ) : (
          <EditActions file={file} isSaving={isSaving} />
        )}
      </header>
      {draft === null ? (
        <>
          <ReadOnlyNote file={file} />
          <div className="memory-text">
            <MarkdownContent
              id={`memory-${file.path}`}
              text={file.content || file.preview}
              softBreaks
            />
          </div>
        </>
      ) : (
        <Textarea
          ref={focusField}
          variant="mono"
          aria-label={name}
          disabled={isSaving}
          value={draft}
          onChange={writeMemory}
        />
      )}
    </article>
  )
}

/** In a small window it stands below the list. */
const bringIntoView = (head: HTMLElement | null): void => head?.scrollIntoView({ block: 'nearest' })

/**
 * It stands outside the component so that React sees the same ref on each render and calls it only
 * when the field appears or goes (then with null). An inline function would take the focus again
 * at every keystroke.
 */
const focusField = (field: HTMLTextAreaElement | null): void => field?.focus()

interface ActionsProps {
  readonly file: MemoryFile
}

/**
 * Entries of the deployment get no buttons at all. For others a forbidden button stays visible but
 * disabled, with the reason as its title.
 */
function ReadActions({ file }: ActionsProps) {
  const t = useTexts('library')
  const [canEdit, canDelete] = [hasCapability(file, 'canEdit'), hasCapability(file, 'canDelete')]
  if (file.scope === 'Deployment') return null
  // Matters only if editing is forbidden. An entry that may still be deleted counts as the
  // person's own, the same split that ReadOnlyNote makes.
  const whyNot = canDelete
    ? t('memory.readOnly.ownAutoEditTitle', { product: brandProductName() })
    : t('memory.noEditPermission')
  return (
    <div className="memory-actions">
      <Button
        size="sm"
        disabled={!canEdit}
        focusableWhenDisabled
        title={canEdit ? undefined : whyNot}
        onClick={() => editMemory(file)}
      >
        {t('skills.menu.edit')}
      </Button>
      <Button
        size="sm"
        variant="danger"
        disabled={!canDelete}
        focusableWhenDisabled
        title={canDelete ? undefined : t('memory.noDeletePermission')}
        onClick={() => void forgetMemory(file)}
      >
        {t('memory.delete.confirm')}
      </Button>
    </div>
  )
}

/**
 * Neither button passes the text on: cancelEdit and keepMemory take the draft from the store.
 */
function EditActions({ file, isSaving }: ActionsProps & Pick<MemoryEntryProps, 'isSaving'>) {
  const t = useTexts('library')
  return (
    <div className="memory-actions">
      <Button size="sm" disabled={isSaving} onClick={() => void cancelEdit()}>
        {t('skillModal.cancel')}
      </Button>
      <Button size="sm" variant="primary" busy={isSaving} onClick={() => void keepMemory(file)}>
        {t(isSaving ? 'skillCard.saving' : 'skillModal.save')}
      </Button>
    </div>
  )
}

/** Why an entry cannot be changed here. */
function ReadOnlyNote({ file }: ActionsProps) {
  const t = useTexts('library')
  const isOfDeployment = file.scope === 'Deployment'
  // The deployment is tested first, so its note appears even if the entry could be edited.
  // Otherwise an editable entry has no note, one that can only be deleted gets the "own" text, and
  // one with neither right gets the "shared" text.
  if (!isOfDeployment && hasCapability(file, 'canEdit')) return null
  const isOwn = hasCapability(file, 'canDelete')
  return (
    <p className="memory-note">
      <Icon of="lock" size={12} />
      {isOfDeployment
        ? t('memory.readOnly.deployment')
        : isOwn
          ? t('memory.readOnly.ownAuto', { product: brandProductName() })
          : t('memory.readOnly.shared')}
    </p>
  )
}
