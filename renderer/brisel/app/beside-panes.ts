/** What can stand beside a screen: one line here, and where it stands now in the state that it shows. */
import { endAll } from '../../lib/end-all'
import { createPart, type Part } from '../../lib/part'
import { useSelected } from '../../lib/store'
import {
  closeDocument,
  documentPane,
  formPane,
  onLeave,
  type BesidePlace,
  type PaneState,
} from '../state/beside'
import { browserPane, takeBrowserAway } from '../state/browser/pane'
import { closeRailDrawer, railPane } from '../state/rail'

interface BesidePane {
  /** Reads what it shows from its store. */
  readonly Pane: Part<object>
  readonly state: PaneState
  /**
   * Closes it when the person goes to another screen, task or project. What has none belongs to a task,
   * and is there again when they come back to it.
   */
  readonly leave?: () => void
}

/** Of those that want the column or lie over it from the side, the first has it. */
export const besidePanes = {
  document: {
    Pane: createPart(async () => {
      const { DocumentBeside, LaterDocumentPane } =
        await import('../documents/beside/DocumentBeside')
      void LaterDocumentPane.load()
      return DocumentBeside
    }),
    state: documentPane,
    leave: closeDocument,
  },
  browser: {
    Pane: createPart(async () => (await import('../views/browser/BrowserBeside')).BrowserBeside),
    state: browserPane,
    leave: takeBrowserAway,
  },
  form: {
    Pane: createPart(
      async () => (await import('../components/datavault/DataVaultFormPanel')).DataVaultFormPanel,
    ),
    state: formPane,
  },
  rail: {
    Pane: createPart(async () => (await import('../components/rail/Rail')).Rail),
    state: railPane,
    leave: closeRailDrawer,
  },
} satisfies Readonly<Record<string, BesidePane>>

export type BesideKind = keyof typeof besidePanes

const panes: Readonly<Record<BesideKind, BesidePane>> = besidePanes
const kinds = Object.keys(besidePanes) as readonly BesideKind[]

interface BesideLayout {
  readonly column: BesideKind | undefined
  readonly drawer: BesideKind | undefined
  readonly over: readonly BesideKind[]
}

function layout(): BesideLayout {
  const at = (...places: readonly BesidePlace[]) =>
    kinds.filter((kind) => places.includes(panes[kind].state.get()))
  const [aside] = at('column', 'drawer')
  const isColumn = aside && panes[aside].state.get() === 'column'
  return {
    column: isColumn ? aside : undefined,
    drawer: isColumn ? undefined : aside,
    over: at('over'),
  }
}

const subscribe = (changed: () => void): (() => void) =>
  endAll(kinds.map((kind) => panes[kind].state.subscribe(changed)))

export const useBesideLayout = (): BesideLayout =>
  useSelected({ get: layout, subscribe }, (now) => now)

/** Begins when the App mounts. Gives back how to end it. */
export const watchLeaving = (): (() => void) =>
  onLeave(() => {
    for (const kind of kinds) panes[kind].leave?.()
  })
