/*
 * Changes a document's title and its list of tabs without touching the given object. Operations
 * within one tab go through changeTab, which finds the tab, lets a callback change it and puts the
 * result in its place; if the callback returns the same tab, the same document comes back.
 */
import type { DocRecord, DocTab } from '../document'
import type { DocOpOf } from './operation'
import { insertedAt, oneBasedIndex } from './positions'

const sameName = (a: string, b: string): boolean =>
  a.trim().toLowerCase() === b.trim().toLowerCase()

/** A document's only tab bears its name, until somebody gives it another one. */
export function renameDocument(document: DocRecord, { title }: DocOpOf<'rename_doc'>): DocRecord {
  const [only, ...others] = document.tabs
  const isOneName = only && others.length === 0 && sameName(only.title, document.title)
  return { ...document, title, tabs: isOneName ? [{ ...only, title }] : document.tabs }
}

/** Null, here and below: there is no such tab. */
export function changeTab(
  document: DocRecord,
  id: string | null | undefined,
  change: (tab: DocTab) => DocTab | null,
): DocRecord | null {
  const isNamed = id !== undefined && id !== null
  // Without an id the first tab is meant. An unknown id gives -1, which finds no tab and ends in
  // null.
  const at = isNamed ? document.tabs.findIndex((tab) => tab.id === id) : 0
  const tab = document.tabs[at]
  const changed = tab && change(tab)
  if (!changed) return null
  return changed === tab ? document : { ...document, tabs: document.tabs.with(at, changed) }
}

export function deleteTab(document: DocRecord, { tab }: DocOpOf<'delete_tab'>): DocRecord | null {
  const tabs = document.tabs.filter(({ id }) => id !== tab)
  // Exactly one tab has to go, and at least one has to stay.
  const isOneOfMany = tabs.length === document.tabs.length - 1 && tabs.length > 0
  return isOneOfMany ? { ...document, tabs } : null
}

export function moveTab(document: DocRecord, op: DocOpOf<'move_tab'>): DocRecord | null {
  const moved = document.tabs.filter(({ id }) => id === op.tab)
  const rest = document.tabs.filter(({ id }) => id !== op.tab)
  if (moved.length === 0) return null
  // The place is counted without the moved tab: of two tabs, index 1 gives slot 0, and index 0 or
  // none gives the end.
  return { ...document, tabs: insertedAt(rest, oneBasedIndex(op.index, rest.length), moved) }
}
