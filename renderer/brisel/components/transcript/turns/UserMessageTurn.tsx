import { memo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Collapsible, Icon, type IconName } from '../../../../ui'
import { parseArtifactNote, type ArtifactNote } from '../../../lib/artifacts/artifact-note'
import { parseRepairRequest } from '../../../lib/artifacts/repair-request'
import { attachmentRawUrl } from '../../../api/attachments'
import { ArtifactRefPill } from '../../artifact/ArtifactRefPill'
import { AttachmentThumbnail } from '../../composer/attachments/attachments'
import { CodeHighlight } from '../../markdown/code/CodeHighlight'
import type { MessageAttachment } from '../../../lib/turn/types'
import { useTranscript } from '../../chat/transcript-context'
import { AddonMoveToQueue } from './AddonRow'
import { ArtifactRepairCard } from './ArtifactRepairCard'
import { TurnActions } from './TurnActions'
import { UserTurn } from './UserTurn'
import './turns.css'

export interface UserMessageTurnProps {
  readonly content: string
  readonly attachments?: readonly MessageAttachment[]
  readonly turnId: string
  readonly isLast?: boolean
  readonly deleting?: boolean
  /** Says that it joined a turn that ran. */
  readonly addonLabel?: string | null
  readonly onEdit?: (text: string) => void
  readonly onDelete?: () => void
}

/** A message of the person, with its files and what can be done with it. */
export const UserMessageTurn = memo(function UserMessageTurn(props: UserMessageTurnProps) {
  const { content, attachments = [], turnId, isLast, deleting = false } = props
  const { addonLabel, onEdit, onDelete } = props
  const t = useTexts('chat')
  const note = parseArtifactNote(content)
  const shown = note?.text ?? content
  const repair = parseRepairRequest(shown)
  return (
    <UserTurn
      content={shown}
      footer={note && <AboutArtifact note={note} />}
      turnId={turnId}
      deleting={deleting}
      attachments={<SentAttachments attachments={attachments} />}
      actions={
        deleting ? (
          <span className="turn-meta">{t('chatView.turn.deleting')}</span>
        ) : (
          <>
            {addonLabel && <AddonMoveToQueue label={addonLabel} />}
            <TurnActions
              text={shown}
              copyLabel={t('chatView.turn.copyMessage')}
              onEdit={onEdit && (() => onEdit(shown))}
              onDelete={onDelete}
              isLast={isLast}
              align="right"
            />
          </>
        )
      }
    >
      {repair && <ArtifactRepairCard repair={repair} />}
    </UserTurn>
  )
})

/** The artifact that a message speaks of, and what was entered there. */
function AboutArtifact({ note: { slug, json } }: { readonly note: ArtifactNote }) {
  const t = useTexts('chat')
  return (
    <>
      <ArtifactRefPill slug={slug} />
      {json && (
        <Collapsible
          title={t('chatView.turn.submittedData')}
          variant="compact"
          className="user-turn-artifact-state"
        >
          <CodeHighlight code={json} language="json" maxHeight={240} wrap />
        </Collapsible>
      )}
    </>
  )
}

const KINDS = { connector: 'link', image: 'image', file: 'doc' } as const satisfies Record<
  string,
  IconName
>

function kindOf({ source, kind, mime }: MessageAttachment): keyof typeof KINDS {
  if ((source ?? kind) === 'connector') return 'connector'
  return mime?.startsWith('image/') ? 'image' : 'file'
}

/** How far the server is with reading a file; its size once it has. */
function factOf({ extractionStatus, size, mime }: MessageAttachment): string {
  if (extractionStatus && extractionStatus !== 'ready') return extractionStatus.replaceAll('_', ' ')
  if (size !== undefined && size > 0) return `${Math.ceil(size / 1024)} KB`
  return mime?.split('/').at(-1) ?? ''
}

/** Images stand below the names of the other files. */
function SentAttachments(props: { readonly attachments: readonly MessageAttachment[] }) {
  const images = props.attachments.filter((one) => kindOf(one) === 'image')
  const others = props.attachments.filter((one) => kindOf(one) !== 'image')
  return [others, images].map(
    ([first, ...more]) =>
      first && (
        <div key={kindOf(first)} className="user-turn-attachments">
          {[first, ...more].map((one) => (
            <SentAttachment key={one.id} attachment={one} />
          ))}
        </div>
      ),
  )
}

/** An image shows itself, anything else its name. */
function SentAttachment({ attachment }: { readonly attachment: MessageAttachment }) {
  const t = useTexts('chat')
  const { taskId, projectName, viewFile } = useTranscript()
  const { id, name, mime } = attachment
  const url = mime?.startsWith('image/') ? attachmentRawUrl(projectName, taskId, id) : null
  if (!url) return <AttachmentChip attachment={attachment} />
  const title = name || t('chatView.attachment.image')
  return <AttachmentThumbnail url={url} alt={title} onOpen={() => viewFile({ url, title })} />
}

function AttachmentChip({ attachment }: { readonly attachment: MessageAttachment }) {
  const t = useTexts('chat')
  const kind = kindOf(attachment)
  const name = attachment.name || t(`chatView.attachment.${kind}`)
  return (
    <span className="user-turn-attachment" title={name}>
      <span className="user-turn-attachment-icon">
        <Icon of={KINDS[kind]} size={14} />
      </span>
      <span className="user-turn-attachment-name">{name}</span>
      <span className="user-turn-attachment-meta">{factOf(attachment)}</span>
    </span>
  )
}
