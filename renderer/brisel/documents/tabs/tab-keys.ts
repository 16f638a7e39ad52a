import type { KeyboardEvent } from 'react'
import type { DocTab } from '../../../../shared/documents/document'

export const tabElementId = (idBase: string, tabId: string): string => `${idBase}-tab-${tabId}`
export const tabPanelId = (idBase: string): string => `${idBase}-panel`

/** What a list of tabs is drawn from, beside the page and above it. */
export interface TabsProps {
  readonly tabs: readonly DocTab[]
  readonly activeId: string
  /** Tabs that changed since somebody looked at them. */
  readonly unseen: ReadonlySet<string>
  readonly onSelect: (tabId: string) => void
  readonly idBase: string
}

export const tabAttributes = ({ activeId, idBase }: TabsProps, { id }: DocTab) => ({
  type: 'button' as const,
  role: 'tab' as const,
  id: tabElementId(idBase, id),
  'aria-selected': id === activeId,
  'aria-controls': tabPanelId(idBase),
  tabIndex: id === activeId ? 0 : -1,
})

type Step = (at: number, count: number) => number

const FORWARD: Step = (at, count) => (at + 1) % count
const BACK: Step = (at, count) => (at - 1 + count) % count
const ENDS: Readonly<Record<string, Step>> = { Home: () => 0, End: (_, count) => count - 1 }
const STEPS: Readonly<Record<'vertical' | 'horizontal', Readonly<Record<string, Step>>>> = {
  vertical: { ...ENDS, ArrowUp: BACK, ArrowDown: FORWARD },
  horizontal: { ...ENDS, ArrowLeft: BACK, ArrowRight: FORWARD },
}

/** Moving with the keys selects at once. Keys in the fields and menus of a list are their own. */
export function moveAmongTabs(
  event: KeyboardEvent<HTMLElement>,
  { tabs, activeId, onSelect, idBase }: TabsProps,
  orientation: keyof typeof STEPS,
): void {
  const at = tabs.findIndex(({ id }) => tabElementId(idBase, id) === (event.target as Element).id)
  const target =
    at === -1 ? undefined : tabs[STEPS[orientation][event.key]?.(at, tabs.length) ?? -1]
  if (!target) return
  event.preventDefault()
  document.querySelector<HTMLElement>(`#${CSS.escape(tabElementId(idBase, target.id))}`)?.focus()
  if (target.id !== activeId) onSelect(target.id)
}
