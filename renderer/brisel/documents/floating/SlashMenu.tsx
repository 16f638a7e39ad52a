/*
 * Lists what can be inserted at a line and reports the choice to onPick. Block, query and
 * highlighted index all live in editor.slash, so the menu keeps no state of its own: pointing at
 * an option writes the index there, and a null closes the menu. The focus stays in the line, so
 * the line's field carries the ARIA attributes that tie it to the list.
 */
import { useEffect, useId, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import type { DocEditor } from '../body/editor'
import { BLOCK_ICONS } from '../insert/block-icons'
import { insertItemsFor, type InsertItem } from '../insert/catalogue'
import { FloatingPanel } from './FloatingPanel'
import './floating.css'

/**
 * In pixels. With 200 below the line and 400 above, the menu goes above; with 200 below and 150
 * above it stays below.
 */
const LEAST_ROOM = 240

/**
 * Builds the id both for the option and for aria-activedescendant, which only works if the two are
 * equal.
 */
const slashOptionId = (list: string, index: number): string => `${list}-${index}`

interface SlashMenuProps {
  readonly editor: DocEditor
  readonly onPick: (blockId: string, item: InsertItem) => void
}

/** The insert menu, under the line in which a slash was typed. The line keeps the focus. */
export function SlashMenu({ editor, onPick }: SlashMenuProps) {
  const slash = useStore(editor.slash)
  // Keyed by block, so a slash in another line starts a fresh menu.
  return slash && <OpenMenu key={slash.blockId} editor={editor} onPick={onPick} />
}

function OpenMenu({ editor, onPick }: SlashMenuProps) {
  const t = useTexts('docs')
  const id = useId()
  const slash = useStore(editor.slash)
  const list = useRef<HTMLDivElement>(null)
  // The defaults cover a render in which the slash is already null.
  const { blockId = '', query = '', index = 0, rect } = slash ?? {}
  const items = insertItemsFor(query, editor.can)
  // Undefined when nothing matches or the index lies past a list that the query has shortened; no
  // option is named then.
  const active = items[index] && slashOptionId(id, index)

  // The line is what a screen reader follows: it names the highlighted option.
  useEffect(() => {
    // Held in a variable so that the cleanup clears the same element, even if the block has
    // another field by then.
    const field = editor.field(blockId)?.el
    field?.setAttribute('aria-controls', id)
    if (active) field?.setAttribute('aria-activedescendant', active)
    // With nearest, the list scrolls only if the highlighted option is not fully in view.
    list.current?.querySelector('[data-highlighted]')?.scrollIntoView({ block: 'nearest' })
    return () => {
      field?.removeAttribute('aria-controls')
      field?.removeAttribute('aria-activedescendant')
    }
  }, [editor, blockId, id, active])

  return (
    <FloatingPanel
      id={id}
      className="insert-menu"
      leastRoom={LEAST_ROOM}
      kind="listbox"
      aria-label={t('insert.label')}
      rect={() => editor.field(blockId)?.el?.getBoundingClientRect() ?? rect}
      onMouseDown={(event) => event.preventDefault()}
    >
      <div ref={list} className="insert-list">
        {items.length === 0 && <p className="insert-none">{t('insert.noMatch', { query })}</p>}
        {items.map((item, at) => (
          <div key={item.key}>
            {item.group !== items[at - 1]?.group && <p className="popup-label">{item.groupName}</p>}
            <button
              type="button"
              id={slashOptionId(id, at)}
              className="option"
              // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
              role="option"
              aria-selected={at === index}
              tabIndex={-1}
              data-highlighted={at === index || undefined}
              onMouseMove={() => slash && at !== index && editor.slash.set({ ...slash, index: at })}
              onClick={() => {
                // Cleared first, so onPick runs with the menu's state already closed. It gets the
                // block id from this render, not from the store.
                editor.slash.set(null)
                onPick(blockId, item)
              }}
            >
              <Icon of={BLOCK_ICONS[item.key] ?? 'text'} />
              <span className="option-text">{item.label}</span>
              {item.hint && <span className="option-hint">{item.hint}</span>}
            </button>
          </div>
        ))}
      </div>
    </FloatingPanel>
  )
}
