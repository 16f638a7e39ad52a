/* oxlint-disable jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus, jsx-a11y/prefer-tag-over-role --
   the text area keeps the focus and has the keys: it names the row that is at hand. */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon } from '../../../../ui'
import type { SlashMenuItem } from './slash-menu'
import '../composer.css'

/** Below this distance from the window's top there is no room above the composer. */
const ROOM_ABOVE_PX = 340

interface SlashMenuProps {
  readonly id: string
  readonly items: readonly SlashMenuItem[]
  readonly index: number
  readonly onHighlight: (index: number) => void
  readonly onPick: (item: SlashMenuItem) => void
}

export function SlashMenu({ id, items, index, onHighlight, onPick }: SlashMenuProps) {
  const t = useTexts('chat')
  const list = useRef<HTMLDivElement>(null)
  const [dropsDown, setDropsDown] = useState(false)
  useLayoutEffect(() => {
    const top = list.current?.closest('.composer-wrap')?.getBoundingClientRect().top ?? 0
    setDropsDown(top < ROOM_ABOVE_PX)
  }, [])
  useLayoutEffect(() => {
    list.current?.children[index]?.scrollIntoView?.({ block: 'nearest' })
  }, [index])

  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-label={t('composer.slash.ariaLabel')}
      className={cx('popup slash-menu', dropsDown && 'drops-down')}
      // The caret stays where it writes.
      onMouseDown={(event) => event.preventDefault()}
    >
      {items.map((item, position) => (
        <div
          key={item.id}
          id={`${id}-${position}`}
          role="option"
          aria-selected={position === index}
          data-highlighted={position === index ? '' : undefined}
          className="option"
          onMouseMove={() => position !== index && onHighlight(position)}
          onClick={() => onPick(item)}
        >
          <Icon of={item.kind === 'action' ? 'paperclip' : 'cube'} size={14} />
          <span className="slash-name">{item.label}</span>
          <span className="slash-hint cut">{item.hint}</span>
        </div>
      ))}
    </div>
  )
}
