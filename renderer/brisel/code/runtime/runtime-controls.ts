/*
 * Turns a session into an editable set of settings and keeps dependent settings consistent as they
 * change. The functions are pure: each returns a new object and leaves its input alone.
 */
import type { CodingSession } from '../../api/coding/records/session'
import { resolveEffort, type EffortOptions } from '../../lib/models/efforts'

export const PERSONALITIES = ['pragmatic', 'friendly', 'none'] as const
type Personality = (typeof PERSONALITIES)[number]

/** How the agent of a task goes about its next turns, by the server's names. */
export interface RuntimeControls {
  readonly model: string
  readonly permission_mode: string
  readonly reasoning_effort: string | null
  readonly service_tier: 'priority' | 'standard'
  readonly personality: Personality
  readonly network_access: boolean
  readonly web_search: boolean
  readonly additional_dirs: readonly string[]
}

export const controlsOf = (session: CodingSession): RuntimeControls => ({
  model: session.model,
  permission_mode: session.permission_mode,
  reasoning_effort: session.reasoning_effort ?? null,
  service_tier: session.service_tier === 'priority' ? 'priority' : 'standard',
  personality: PERSONALITIES.find((one) => one === session.personality) ?? 'pragmatic',
  network_access: session.network_access,
  web_search: session.web_search,
  additional_dirs: session.additional_dirs,
})

/** Some settings draw others along. */
export function changeControls(
  before: RuntimeControls,
  change: Partial<RuntimeControls>,
): RuntimeControls {
  const next = { ...before, ...change }
  // Looks at the change, not at the result, so only a setting just touched draws others along.
  // This branch comes first: a change that turns the search on opens the network even if it also
  // says false for it.
  if (change.permission_mode === 'full_access' || change.web_search) {
    return { ...next, network_access: true }
  }
  return change.network_access === false ? { ...next, web_search: false } : next
}

/** An effort that the model knows, too, stays. */
export function changeModel(
  before: RuntimeControls,
  model: string,
  efforts: EffortOptions | null,
): RuntimeControls {
  const { reasoning_effort: effort } = before
  // Without efforts the old one stays in the draft, so it is still there when the next model is
  // picked.
  if (!efforts || effort === null) return { ...before, model }
  return { ...before, model, reasoning_effort: resolveEffort(effort, null, efforts) }
}
