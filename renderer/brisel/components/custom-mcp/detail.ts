/*
 * Holds the state behind one server's detail view and the actions that change it. watch starts a
 * load; summary and tools arrive separately, and answers overtaken by a newer load, a switch or
 * the view's closing are dropped. A switch shows at once, is saved, and is taken back if refused.
 * Saves under way are shared between views of the same id, so a reopened view lists the tools only
 * after they settle.
 */
import type { CustomMcpRefusal, CustomMcpTool } from '../../../../shared/ipc-records'
import { CUSTOM_MCP_ENGINE } from '../../../../shared/custom-mcp'
import { changerOf, createStore, type Store } from '../../../lib/store'
import { host } from '../../../platform/host'
import { connectionsChanged, signInSettled } from '../../state/data/connections'

/** What is known and under way of one MCP server while somebody looks at it. */
export interface DetailState {
  readonly summary: { readonly label: string; readonly serverUrl: string } | null
  /** Null while they are loaded. */
  readonly tools: readonly CustomMcpTool[] | null
  /**
   * Set together with an empty tools list, so readers must look here before they take the list for
   * empty.
   */
  readonly toolsError: CustomMcpRefusal | null
  readonly isSaving: boolean
  readonly switchError: CustomMcpRefusal | null
  /** Where a new login would go, while that is asked. */
  readonly loginHosts: readonly string[] | null
  readonly reconnecting:
    | { readonly kind: 'idle' | 'working' | 'done' }
    | { readonly kind: 'failed'; readonly why: CustomMcpRefusal }
}

export interface Detail {
  readonly state: Store<DetailState>
  /** Loads, until the answer is called. */
  readonly watch: () => () => void
  readonly switchTool: (name: string, allowed: boolean) => Promise<void>
  readonly reconnect: () => Promise<void>
}

/** Switches on their way. Whoever opens the same server again waits for them, and sees the outcome. */
const pendingToolSaves = new Map<string, Promise<unknown>>()

const noAnswer = (): CustomMcpRefusal => ({
  ok: false,
  code: 'failed',
  reason: 'the app did not answer',
})

export function createDetail(id: string): Detail {
  const state = createStore<DetailState>({
    summary: null,
    tools: null,
    toolsError: null,
    isSaving: false,
    switchError: null,
    loginHosts: null,
    reconnecting: { kind: 'idle' },
  })
  const change = changerOf(state)
  /** Rises with each load, and when nobody looks any more: older answers are dropped. */
  let generation = 0
  let isWatched = false
  let isLoading = false
  let isOutdated = false

  const load = async () => {
    // A list fetched now could overwrite the switch being saved. The load is put off, and
    // switchTool makes up for it when the save is done.
    if (state.get().isSaving) {
      isOutdated = true
      return
    }
    const mine = (generation += 1)
    const isCurrent = () => isWatched && generation === mine
    isLoading = true
    change({ toolsError: null })
    const summary = host.customMcpSummary(id).catch(noAnswer)
    void summary.then((answer) => {
      if (answer.ok && isCurrent()) change({ summary: answer })
    })
    // The stored promise has its failures turned into answers, so this wait cannot throw. The view
    // may have closed meanwhile, hence the check after it.
    await pendingToolSaves.get(id)
    if (!isCurrent()) return
    const tools = await host.customMcpTools(id).catch(noAnswer)
    await summary
    if (!isCurrent()) return
    isLoading = false
    change(tools.ok ? { tools: tools.tools } : { tools: [], toolsError: tools })
  }

  return {
    state,
    watch() {
      isWatched = true
      void load()
      return () => {
        isWatched = false
      }
    },
    async switchTool(name, allowed) {
      const { tools: before, isSaving } = state.get()
      if (!before || isSaving) return
      if (isLoading) {
        // It may tell how things stood before this switch.
        generation += 1
        isLoading = false
        isOutdated = true
      }
      const tools = before.map((tool) => (tool.name === name ? { ...tool, allowed } : tool))
      change({ tools, isSaving: true, switchError: null })
      // The host takes the full set: with read on and write off, switching write on sends ['read',
      // 'write'].
      const names = tools.filter((tool) => tool.allowed).map((tool) => tool.name)
      const save = host.customMcpSetTools(id, names).catch(noAnswer)
      pendingToolSaves.set(id, save)
      const answer = await save
      // Another save for this id may have taken the place by now, and its entry must stay.
      if (pendingToolSaves.get(id) === save) pendingToolSaves.delete(id)
      if (!isWatched) return
      // A refusal brings back the list from before the switch. That loses nothing, as no other
      // switch is accepted while this one is saved.
      change({ isSaving: false, ...(!answer.ok && { tools: before, switchError: answer }) })
      if (!isOutdated) return
      isOutdated = false
      await load()
    },
    async reconnect() {
      // Undefined on the first try. After confirm_login_hosts it holds the hosts that were shown,
      // so calling again is the consent to them.
      const confirmed = state.get().loginHosts ?? undefined
      change({ reconnecting: { kind: 'working' } })
      const answer = await host.customMcpReconnect(id, confirmed).catch(noAnswer)
      if (answer.ok) {
        // Comes before the isWatched check, because the rest of the app must learn of the login
        // even if this view has closed.
        signInSettled({ engine: CUSTOM_MCP_ENGINE, name: id })
        connectionsChanged()
      }
      if (!isWatched) return
      if (answer.ok) {
        change({ loginHosts: null, reconnecting: { kind: 'done' } })
        await load()
      } else if (answer.code === 'confirm_login_hosts') {
        change({ loginHosts: answer.loginHosts ?? [], reconnecting: { kind: 'idle' } })
      } else change({ loginHosts: null, reconnecting: { kind: 'failed', why: answer } })
    },
  }
}
