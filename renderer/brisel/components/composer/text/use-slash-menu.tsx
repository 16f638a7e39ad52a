/*
 * Derives a slash menu from the text and the caret, and hands the text field a key handler, ARIA
 * attributes and the menu element. Whether the menu is open isn't stored: each render works it out
 * from focus, the query at the caret, the place last closed and the items found. Picking an item
 * replaces what was typed from the slash to the caret, and then runs the item's own action if it
 * has one.
 */
import { type KeyboardEvent, useMemo, useState } from 'react'
import { useSkillCatalogue } from '../../../state/data/skill-catalogue'
import { type SlashMenuItem, slashMenuItems, slashQueryAt } from './slash-menu'
import { SlashMenu } from './SlashMenu'
import type { TextMenu } from './TextField'
import type { TextPlace } from './use-text-place'

interface SlashMenuOptions {
  readonly text: string
  readonly place: TextPlace
  /** What it offers besides skills. */
  readonly slashActions: readonly SlashMenuItem[]
  readonly projectName?: string
}

const MENU_ID = 'composer-slash-menu'

/** The menu that a slash opens wherever the caret is. */
export function useSlashMenu(options: SlashMenuOptions): TextMenu {
  const { text, slashActions, projectName } = options
  const { caret, isFocused, insert } = options.place
  const { skills } = useSkillCatalogue()
  // Escape closes the menu for one place only. Another letter makes a new place and opens it
  // again, while coming back to the same place finds it still closed.
  const [closedAt, setClosedAt] = useState<string | null>(null)
  const [highlight, setHighlight] = useState({ query: '', index: 0 })

  const slash = isFocused ? slashQueryAt(text, caret) : null
  const query = slash?.query ?? ''
  // A slash at 4 with the query `re` gives `4:re`, so the same query after another slash is
  // another place.
  const place = `${slash?.at}:${query}`
  const items = useMemo(
    () => slashMenuItems(query, slashActions, skills, projectName),
    [query, slashActions, skills, projectName],
  )
  const isOpen = slash !== null && closedAt !== place && items.length > 0
  // A highlight set at another place counts for nothing, and the first item is taken. The upper
  // bound matters when the list gets shorter while the query stays the same.
  const index = highlight.query === place ? Math.min(highlight.index, items.length - 1) : 0
  // Wraps at both ends: with 5 items, up from 0 gives (-1 + 5) % 5 = 4, and down from 4 gives 0.
  const moveTo = (next: number) =>
    setHighlight({ query: place, index: (next + items.length) % items.length })

  const pick = (item: SlashMenuItem | undefined) => {
    if (!slash || !item) return
    // A skill leaves `/name ` in the text, while other kinds only take the typed query out.
    const added = item.kind === 'skill' ? `/${item.name} ` : ''
    const end = slash.at + added.length
    insert({ from: slash.at, to: caret, text: added }, [end, end])
    if (item.run) requestAnimationFrame(item.run)
  }
  const takesKey = (event: KeyboardEvent): boolean => {
    if (!isOpen) return false
    const act = {
      ArrowDown: () => moveTo(index + 1),
      ArrowUp: () => moveTo(index - 1),
      Enter: () => pick(items[index]),
      Tab: () => pick(items[index]),
      Escape: () => setClosedAt(place),
    }[event.key]
    if (!act) return false
    event.preventDefault()
    act()
    return true
  }
  return {
    takesKey,
    fieldProps: isOpen
      ? ({
          'aria-autocomplete': 'list',
          'aria-controls': MENU_ID,
          'aria-activedescendant': `${MENU_ID}-${index}`,
        } as const)
      : {},
    element: isOpen && (
      <SlashMenu id={MENU_ID} items={items} index={index} onHighlight={moveTo} onPick={pick} />
    ),
  }
}
