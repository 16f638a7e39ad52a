/** What is open around the talk of a coding task. In each place there is room for one. */
import { createStore } from '../../../lib/store'

const PLACES = {
  files: 'side',
  review: 'side',
  preview: 'side',
  terminal: 'below',
  controls: 'over',
  extensions: 'over',
} as const satisfies Readonly<Record<string, string>>

export type PanelName = keyof typeof PLACES
type PanelPlace = (typeof PLACES)[PanelName]

interface OpenPanel {
  readonly name: PanelName
  /** What it shows first, as the id of a terminal. */
  readonly at?: string
}

type OpenPanels = Readonly<Record<PanelPlace, OpenPanel | null>>

export const openPanels = createStore<OpenPanels>({ side: null, below: null, over: null })

/** Takes the place of what was open there. */
export const openPanel = (name: PanelName, at?: string): void =>
  openPanels.set({ ...openPanels.get(), [PLACES[name]]: { name, at } })

export const isPanelOpen = (open: OpenPanels, name: PanelName): boolean =>
  open[PLACES[name]]?.name === name

export function closePanel(name: PanelName): void {
  const open = openPanels.get()
  if (isPanelOpen(open, name)) openPanels.set({ ...open, [PLACES[name]]: null })
}

export const togglePanel = (name: PanelName): void =>
  isPanelOpen(openPanels.get(), name) ? closePanel(name) : openPanel(name)

/** The person goes elsewhere. Terminals stay open, for the next task too. */
export function leavePanels(): void {
  const { below } = openPanels.get()
  openPanels.set({ side: null, over: null, below: below && { name: below.name } })
}
