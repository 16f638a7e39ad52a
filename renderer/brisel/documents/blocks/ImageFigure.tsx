import type { DocImage } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { DocEditable } from '../text/DocEditable'
import { useDocImageSrc } from './image-loader'
import './image.css'

interface ImageFigureProps {
  readonly block: DocImage
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
}

export function ImageFigure({ block, editable, onOps }: ImageFigureProps) {
  const t = useTexts('docs')
  const { id, alt, caption = '' } = block
  const address = useDocImageSrc(block.src)
  return (
    <figure className="doc-image">
      {address ? (
        <img src={address} alt={alt} loading="lazy" />
      ) : (
        <output className="doc-image-loading skeleton" aria-label={alt || t('image.label')} />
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
