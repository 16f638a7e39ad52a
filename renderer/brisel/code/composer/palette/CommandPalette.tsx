/* oxlint-disable jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus, jsx-a11y/prefer-tag-over-role --
   the prompt, or the search field here, keeps the focus and has the keys: it names the row that is at hand. */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { onEvent } from '../../../../lib/page/on-event'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon, isComposing } from '../../../../ui'
import type { SkillLibraryItem } from '../../../api/coding/records/skills'
import type { PaletteItem } from './palette-items'
import './palette.css'

export const PALETTE_ID = 'code-command-palette'

interface CommandPaletteProps {
  readonly items: readonly PaletteItem[]
  readonly query: string
  readonly index: number
  readonly agentLabel: string
  /** Below the line that is being written, where the composer hangs from the top of its screen. */
  readonly dropsDown?: boolean
  readonly onQuery: (query: string) => void
  readonly onIndex: (index: number) => void
  readonly onChoose: (item: PaletteItem) => void
  readonly onView: (skill: SkillLibraryItem) => void
  readonly onDismiss: () => void
}

/** Skills and commands for the prompt that is being written. */
export function CommandPalette(props: CommandPaletteProps) {
  const { items, query, dropsDown = false, onIndex } = props
  const t = useTexts('code')
  const list = useRef<HTMLDivElement>(null)
  const [palette, maxHeight] = useRoomBelow(dropsDown)
  const index = Math.max(0, Math.min(props.index, items.length - 1))
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-selected=true]')?.scrollIntoView?.({ block: 'nearest' })
  }, [index, items])

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposing(event)) return
    const isOnButton = event.target instanceof HTMLButtonElement
    const chosen = items[index]
    const act = {
      Escape: props.onDismiss,
      ArrowDown: chosen && (() => onIndex((index + 1) % items.length)),
      ArrowUp: chosen && (() => onIndex((index - 1 + items.length) % items.length)),
      Enter: chosen && !isOnButton && (() => props.onChoose(chosen)),
      Tab: chosen && !isOnButton && !event.shiftKey && (() => props.onChoose(chosen)),
    }[event.key]
    if (!act) return
    event.preventDefault()
    event.stopPropagation()
    act()
  }
  const sections = [
    { id: 'skills', label: t('commandPalette.skillsSection') },
    { id: 'commands', label: t('commandPalette.commandsSection', { agent: props.agentLabel }) },
  ] as const

  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div
      ref={palette}
      className={cx('popup prompt-popup', dropsDown && 'drops-down')}
      style={{ maxHeight }}
      onKeyDown={onKeyDown}
    >
      <label className="prompt-popup-search">
        <Icon of="search" size={14} />
        <input
          value={query}
          placeholder={t('commandPalette.search')}
          aria-label={t('commandPalette.search')}
          aria-controls={PALETTE_ID}
          aria-activedescendant={items.length > 0 ? `${PALETTE_ID}-${index}` : undefined}
          spellCheck={false}
          onChange={(event) => props.onQuery(event.target.value)}
        />
      </label>
      <div
        ref={list}
        id={PALETTE_ID}
        role="listbox"
        aria-label={t('commandPalette.ariaLabel')}
        className="prompt-popup-list"
      >
        {items.length === 0 && <p className="prompt-popup-note">{t('commandPalette.empty')}</p>}
        {sections.map(({ id, label }) => {
          const own = items.filter(({ section }) => section === id)
          if (own.length === 0) return null
          return (
            <div key={id} role="group" aria-label={label}>
              <div className="popup-label" aria-hidden="true">
                {label}
              </div>
              {own.map((item) => {
                const position = items.indexOf(item)
                return (
                  <PaletteRow
                    key={item.id}
                    id={`${PALETTE_ID}-${position}`}
                    item={item}
                    isSelected={position === index}
                    onSelect={() => position !== index && onIndex(position)}
                    onChoose={() => props.onChoose(item)}
                    onView={props.onView}
                  />
                )
              })}
            </div>
          )
        })}
      </div>
    </div>
  )
}

interface PaletteRowProps {
  readonly id: string
  readonly item: PaletteItem
  readonly isSelected: boolean
  readonly onSelect: () => void
  readonly onChoose: () => void
  readonly onView: (skill: SkillLibraryItem) => void
}

function PaletteRow({ id, item, isSelected, onSelect, onChoose, onView }: PaletteRowProps) {
  const t = useTexts('code')
  return (
    <div
      role="presentation"
      className="prompt-row"
      data-selected={isSelected || undefined}
      onMouseMove={onSelect}
      // The caret stays where it writes.
      onMouseDown={(event) => event.preventDefault()}
    >
      <div
        id={id}
        role="option"
        aria-selected={isSelected}
        className="prompt-row-option"
        onClick={onChoose}
      >
        <code>{item.invocation}</code>
        <span className="cut">
          <b>{item.label}</b> {item.description}
        </span>
        <span className="prompt-row-hint">
          {item.kind === 'skill' ? item.scope : item.argumentHint}
        </span>
      </div>
      {item.kind === 'skill' && (
        <button
          type="button"
          className="btn xxs"
          aria-label={t('skills.view.viewItem', { name: item.label })}
          onClick={() => onView(item.skill)}
        >
          {t('commandPalette.view')}
        </button>
      )}
    </div>
  )
}

const LOWEST_PX = 150
const HIGHEST_PX = 430
const ABOVE_END_PX = 12

/** How high a list may be that hangs down: never past the window's end, unless nothing were left of it. */
function useRoomBelow(dropsDown: boolean) {
  const element = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState<number>()
  useLayoutEffect(() => {
    if (!dropsDown) return
    const measure = () => {
      const top = element.current?.getBoundingClientRect().top ?? 0
      const left = window.innerHeight - ABOVE_END_PX - top
      setRoom(Math.max(LOWEST_PX, Math.min(HIGHEST_PX, left)))
    }
    measure()
    return onEvent(window, 'resize', measure)
  }, [dropsDown])
  return [element, dropsDown ? room : undefined] as const
}
