/*
 * Draws a message's attachments, as a strip of chips or as a thumbnail. AttachmentStrip maps the
 * list to AttachmentChip, which takes its words from useKindLabel and useStatus and its picture
 * from ICONS or, for an image still pending, from AttachmentThumbnail. The thumbnail gets its
 * address from useAuthenticatedObjectUrl and keeps a placeholder until there is something to draw.
 * Removing and opening are left to the callbacks of the caller.
 */
import { memo, useState } from 'react'
import { formatLabel, useTexts } from '../../../../lib/i18n'
import { cx, Icon, type IconName, Tooltip } from '../../../../ui'
import { useAuthenticatedObjectUrl, type ObjectUrlSource } from '../../../state/auth-files'
import type { MessageAttachment } from '../../../lib/turn/types'
import { CutMiddle } from '../../common/CutMiddle'
import './attachments.css'

/**
 * Covers just the sources with an icon of their own. Other values find nothing here, and the chip
 * falls back to the image or doc icon.
 */
const ICONS: Readonly<Record<string, IconName>> = {
  connector: 'link',
  gdrive: 'cloud',
  notion: 'scroll',
}

/**
 * Without a mime type an attachment counts as a plain file, whatever its name ends in.
 */
const isImage = ({ mime }: MessageAttachment): boolean => Boolean(mime?.startsWith('image/'))

function useKindLabel(attachment: MessageAttachment): string {
  const t = useTexts('chat')
  // The source wins over the kind: with source 'gdrive' and kind 'file' the label is Google Drive.
  // What no case names is told apart by its mime type alone.
  switch (attachment.source ?? attachment.kind ?? 'file') {
    case 'connector':
      return t('composer.attachment.connector')
    case 'gdrive':
      return 'Google Drive'
    case 'notion':
      return 'Notion'
    default:
      return isImage(attachment) ? t('composer.attachment.image') : t('composer.attachment.file')
  }
}

function useStatus({ pendingFile, extractionStatus }: MessageAttachment): string {
  const t = useTexts('chat')
  // A file that still waits to be sent comes first, so its extraction status is not looked at.
  if (pendingFile) return t('composer.attachment.queued')
  // A status such as 'in_progress' would read as "in progress". With 'ready' or no status the
  // answer is empty, and the chip shows its kind in that place.
  return extractionStatus && extractionStatus !== 'ready'
    ? extractionStatus.replaceAll('_', ' ')
    : ''
}

interface AttachmentChipProps {
  readonly attachment: MessageAttachment
  readonly onRemove?: (id: string) => void
}

export function AttachmentChip({ attachment, onRemove }: AttachmentChipProps) {
  const t = useTexts('chat')
  const kind = useKindLabel(attachment)
  const status = useStatus(attachment)
  // An attachment without a name is called by its kind, both in the chip and in the spoken label
  // of the remove button.
  const { id, name, note, textPreview, pendingFile } = attachment
  const icon = ICONS[attachment.source ?? attachment.kind ?? '']
  return (
    <li className="attachment-chip" title={note || textPreview || name}>
      <span className="attachment-chip-icon">
        {pendingFile && isImage(attachment) ? (
          <AttachmentThumbnail file={pendingFile} alt="" cover />
        ) : (
          <Icon of={icon ?? (isImage(attachment) ? 'image' : 'doc')} size={14} />
        )}
      </span>
      <span className="attachment-chip-body">
        <CutMiddle className="attachment-chip-name" text={name || kind} />
        <span className="attachment-chip-meta cut">{status || kind}</span>
      </span>
      {onRemove && (
        <button
          type="button"
          className="attachment-chip-remove"
          aria-label={formatLabel(t('composer.attachment.remove'), name || kind)}
          title={t('composer.attachment.remove')}
          onClick={() => onRemove(id)}
        >
          <Icon of="close" size={12} />
        </button>
      )}
    </li>
  )
}

interface AttachmentStripProps {
  readonly attachments: readonly MessageAttachment[]
  readonly onRemove?: (id: string) => void
  readonly className?: string
}

export const AttachmentStrip = memo(function AttachmentStrip(props: AttachmentStripProps) {
  const { attachments, onRemove, className } = props
  // No attachments means no list element at all, so an empty strip takes no room and is not
  // announced.
  if (attachments.length === 0) return null
  return (
    <ul className={cx('attachment-strip', className)}>
      {attachments.map((attachment) => (
        <AttachmentChip key={attachment.id} attachment={attachment} onRemove={onRemove} />
      ))}
    </ul>
  )
})

interface AttachmentThumbnailProps extends ObjectUrlSource {
  readonly alt: string
  readonly onOpen?: () => void
  /** A square that the image fills, instead of the whole image. */
  readonly cover?: boolean
  readonly size?: number
  readonly maxW?: number
  readonly maxH?: number
}

export function AttachmentThumbnail(props: AttachmentThumbnailProps) {
  const { file, url, alt, onOpen, cover = false, size = 30, maxW = 240, maxH = 200 } = props
  const t = useTexts('chat')
  // An address that the img element cannot draw is remembered by its value and not as a flag, so a
  // later src gets its own try.
  const { src, failed } = useAuthenticatedObjectUrl({ file, url })
  // What only other programs can draw.
  const [unknown, setUnknown] = useState('')
  // With the defaults a cover is exactly 30 by 30, while a whole image keeps its proportions
  // within 240 by 200.
  const box = cover ? { width: size, height: size } : { maxWidth: maxW, maxHeight: maxH }
  // The size of a whole image is not known before it loads, so its placeholder is a fixed 120 by
  // 80; a cover's placeholder has the final size. It stays blank while loading and gets an icon
  // once loading or drawing has failed.
  const place = cover ? box : { width: 120, height: 80 }
  const picture =
    src && src !== unknown ? (
      <img
        className="attachment-thumbnail-image"
        src={src}
        alt={alt}
        style={box}
        onError={() => setUnknown(src)}
      />
    ) : (
      <span className="attachment-thumbnail-place" style={place}>
        {(failed || src) && <Icon of="image" size={14} />}
      </span>
    )
  const look = cx('attachment-thumbnail', cover && 'is-cover')
  // Without onOpen there is nothing to press, so neither a button nor a tooltip is made.
  if (!onOpen) return <span className={look}>{picture}</span>
  const name = alt
    ? t('attachmentThumbnail.openNamed', { name: alt })
    : t('attachmentThumbnail.open')
  return (
    <Tooltip content={alt || t('attachmentThumbnail.open')}>
      <button type="button" className={look} aria-label={name} onClick={onOpen}>
        {picture}
      </button>
    </Tooltip>
  )
}
