import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import './body.css'

interface BlockGutterProps {
  /** What the block is called for those who hear the page. */
  readonly label: string
  readonly onAdd: () => void
  readonly onOpen: () => void
}

/**
 * The handles beside a block. They are plain buttons, since a long document has thousands; the menu
 * itself is drawn once, for the block where it is open.
 */
export function BlockGutter({ label, onAdd, onOpen }: BlockGutterProps) {
  const t = useTexts('docs')
  return (
    <div className="doc-gutter" contentEditable={false}>
      <button type="button" aria-label={t('block.addBelow', { block: label })} onClick={onAdd}>
        <Icon of="plus" size={14} />
      </button>
      <button
        type="button"
        aria-haspopup="menu"
        aria-label={t('block.options', { block: label })}
        onClick={onOpen}
      >
        <Icon of="grip" size={14} />
      </button>
    </div>
  )
}
