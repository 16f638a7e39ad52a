import { useTexts } from '../../../lib/i18n'
import { cx, Icon } from '../../../ui'
import './body.css'

/** The handles of a thousand blocks are no way to the next text: Tab finds those of the block that has the focus. */
export const letTabFindHandles = (block: HTMLElement, isFocused: boolean): void => {
  for (const handle of block.querySelectorAll<HTMLElement>(':scope > .doc-gutter > button')) {
    handle.tabIndex = isFocused ? 0 : -1
  }
}

interface BlockGutterProps {
  /** What the block is called for those who hear the page. */
  readonly label: string
  readonly onAdd: () => void
  readonly onOpen: () => void
  /** There is nothing else in the block that Tab could find. */
  readonly isAlone: boolean
  readonly className?: string
}

/**
 * The handles beside a block. They are plain buttons, since a long document has thousands; the menu
 * itself is drawn once, for the block where it is open.
 */
export function BlockGutter({ label, onAdd, onOpen, isAlone, className }: BlockGutterProps) {
  const t = useTexts('docs')
  const tabIndex = isAlone ? undefined : -1
  return (
    <div className={cx('doc-gutter', className)} contentEditable={false}>
      <button
        type="button"
        tabIndex={tabIndex}
        aria-label={t('block.addBelow', { block: label })}
        onClick={onAdd}
      >
        <Icon of="plus" size={14} />
      </button>
      <button
        type="button"
        tabIndex={tabIndex}
        aria-haspopup="menu"
        aria-label={t('block.options', { block: label })}
        onClick={onOpen}
      >
        <Icon of="grip" size={14} />
      </button>
    </div>
  )
}
