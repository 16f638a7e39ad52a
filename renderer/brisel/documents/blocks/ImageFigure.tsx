/*
 * Draws a picture with its caption. The block's src goes through useDocImageSrc, and the address
 * that comes back decides between a skeleton, a line that names the missing picture, and the
 * picture itself. The caption is the only part edited here, and each commit posts one update op.
 */
import { useState } from 'react'
import type { DocImage } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { DocEditable } from '../text/DocEditable'
import { useDocImageSrc } from './image-loader'
import './image.css'

interface ImageFigureProps {
  readonly block: DocImage
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
}

/** What the agent called a picture, or its file. */
function nameOf({ alt, src }: DocImage): string {
  // The content of a data address holds no file name, so alt is returned even when empty; the
  // caller then falls back to a general label.
  if (alt || src.startsWith('data:')) return alt
  // 'pics/my%20cat.png?w=2' loses its query, then its folders, and is decoded to 'my cat.png'.
  const name =
    src
      .replace(/[?#].*/, '')
      .split('/')
      .at(-1) ?? ''
  try {
    return decodeURIComponent(name)
  } catch {
    // decodeURIComponent throws on a malformed escape such as '%zz'; the raw name still serves as
    // a label.
    return name
  }
}

export function ImageFigure({ block, editable, onOps }: ImageFigureProps) {
  const t = useTexts('docs')
  const { id, alt, caption = '' } = block
  const address = useDocImageSrc(block.src)
  // Keeps the address that failed rather than a flag, so a new address is tried without any reset.
  const [missing, setMissing] = useState<string>()
  const name = nameOf(block) || t('image.label')
  return (
    <figure className="doc-image">
      {address === undefined ? (
        <output className="doc-image-loading skeleton" aria-label={name} />
      ) : !address || address === missing ? (
        <p className="doc-image-missing">
          <Icon of="image" size={14} />
          {name}
        </p>
      ) : (
        <img src={address} alt={alt} loading="lazy" onError={() => setMissing(address)} />
      )}
      {(caption !== '' || editable) && (
        <DocEditable
          as="figcaption"
          value={caption}
          plain
          singleLine
          editable={editable}
          placeholder={t('image.caption')}
          ariaLabel={t('image.caption')}
          onCommit={(text) => void onOps([{ op: 'update', id, set: { caption: text } }])}
        />
      )}
    </figure>
  )
}
