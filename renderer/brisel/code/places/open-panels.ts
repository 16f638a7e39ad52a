/** What is open around the talk of a coding task. In each place there is room for one. */
import { createStore } from '../../../lib/store'
import { taskCan, type CodingSession, type TaskCapability } from '../../api/coding/records/session'

interface PanelRule {
  readonly place: PanelPlace
  /** Tasks without it don't offer the panel. */
  readonly needs: TaskCapability
}
type PanelPlace = 'side' | 'below' | 'over'

const PANELS = {
  files: { place: 'side', needs: 'files' },
  review: { place: 'side', needs: 'review' },
  preview: { place: 'side', needs: 'project_actions' },
  terminal: { place: 'below', needs: 'terminal' },
  controls: { place: 'over', needs: 'task_controls' },
  extensions: { place: 'over', needs: 'extensions' },
} as const satisfies Readonly<Record<string, PanelRule>>

export type PanelName = keyof typeof PANELS

export const canOpenPanel = (session: CodingSession, name: PanelName): boolean =>
  taskCan(session, PANELS[name].needs)

export interface OpenPanel {
  readonly name: PanelName
  /** What it shows first, as the id of a terminal. */
  readonly at?: string
}

type OpenPanels = Readonly<Record<PanelPlace, OpenPanel | null>>

export const openPanels = createStore<OpenPanels>({ side: null, below: null, over: null })

/** Takes the place of what was open there. */
export const openPanel = (name: PanelName, at?: string): void =>
  openPanels.set({ ...openPanels.get(), [PANELS[name].place]: { name, at } })

export const isPanelOpen = (open: OpenPanels, name: PanelName): boolean =>
  open[PANELS[name].place]?.name === name

export function closePanel(name: PanelName): void {
  const open = openPanels.get()
  if (isPanelOpen(open, name)) openPanels.set({ ...open, [PANELS[name].place]: null })
}

export const togglePanel = (name: PanelName): void =>
  isPanelOpen(openPanels.get(), name) ? closePanel(name) : openPanel(name)

/** The person goes elsewhere. Terminals stay open, for the next task too. */
export function leavePanels(): void {
  const { below } = openPanels.get()
  openPanels.set({ side: null, over: null, below: below && { name: below.name } })
}
