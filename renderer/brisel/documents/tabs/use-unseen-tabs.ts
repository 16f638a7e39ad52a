/*
 * Gathers the ids of tabs that hold a flashed block and drops an id once its tab is active.
 */
import { useState } from 'react'
import type { DocRecord } from '../../../../shared/documents/document'

type Flash = ReadonlyMap<string, number>

interface Unseen {
  readonly flash: Flash | null
  readonly tabs: ReadonlySet<string>
}

/** The tabs that the agent wrote in while another one was looked at. */
export function useUnseenTabs(
  doc: DocRecord | null,
  flash: Flash,
  activeId: string | null,
): ReadonlySet<string> {
  const [unseen, setUnseen] = useState<Unseen>({ flash: null, tabs: new Set() })
  const isSeen = activeId === null || !unseen.tabs.has(activeId)
  // Sets state while drawing. Storing `flash` and removing the active id make this false the next
  // time, so `flash` must keep its identity between drawings.
  if (doc && (flash !== unseen.flash || !isSeen)) {
    const touched = doc.tabs.filter(({ blocks }) => blocks.some(({ id }) => flash.has(id)))
    const tabs = new Set([...unseen.tabs, ...touched.map(({ id }) => id)])
    tabs.delete(activeId ?? '')
    setUnseen({ flash, tabs })
  }
  return unseen.tabs
}
