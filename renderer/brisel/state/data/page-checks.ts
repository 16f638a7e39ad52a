/**
 * After the agent has written a page it asks whether the page runs: whoever has it open answers. That
 * is asked in the stream of a turn, or in that of a change asked for beside the artifact.
 */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { submitArtifactCheck } from '../../api/artifacts'
import type { PageProblem } from '../../lib/artifacts/page-problems'

export type CheckResult =
  | { readonly status: 'passed' | 'unavailable' }
  | { readonly status: 'failed'; readonly errors: readonly PageProblem[] }

/** Loads the page anew, and tells how it went before the deadline, a time in milliseconds. */
type RunCheck = (deadline: number) => Promise<CheckResult>

interface Target {
  readonly run: RunCheck
  readonly gone: Promise<CheckResult>
}

const DEFAULT_TIMEOUT_S = 30
/** For the answer's way back. */
const RESERVE_MS = 1000
const MOST_HANDLED = 500

const UNAVAILABLE: CheckResult = { status: 'unavailable' }
const targets = new Map<string, Target>()
const handled = new Set<string>()

/** Offers an open page for checks, until the returned function is called. */
export function offerForChecks(slug: string, run: RunCheck): () => void {
  let leave = () => {}
  const gone = new Promise<CheckResult>((resolve) => {
    leave = () => resolve(UNAVAILABLE)
  })
  const target = { run, gone }
  targets.set(slug, target)
  return () => {
    leave()
    if (targets.get(slug) === target) targets.delete(slug)
  }
}

const wait = (ms: number): Promise<CheckResult> =>
  new Promise((resolve) => setTimeout(resolve, ms, UNAVAILABLE))

type Submit = (id: string, check: JsonRecord) => Promise<unknown>

/** Answers with the result, or null for a check that was answered before. */
export async function runPageCheck(
  { check_id: id, artifact_slug: slug, timeout_s: timeout }: JsonRecord,
  submit: Submit = submitArtifactCheck,
): Promise<CheckResult | null> {
  if (typeof id !== 'string' || id === '' || handled.has(id)) return null
  handled.add(id)
  const [oldest] = handled
  if (handled.size > MOST_HANDLED && oldest !== undefined) handled.delete(oldest)
  const start = Date.now()
  const seconds = typeof timeout === 'number' && timeout > 0 ? timeout : DEFAULT_TIMEOUT_S
  const budget = Math.max(0, seconds * 1000 - RESERVE_MS)
  const target = targets.get(textOf(slug))
  const result = target
    ? await Promise.race([
        target.run(start + budget).catch(() => UNAVAILABLE),
        target.gone,
        wait(budget),
      ])
    : UNAVAILABLE
  const errors = result.status === 'failed' ? result.errors : []
  const ms = target ? Date.now() - start : 0
  await submit(id, { status: result.status, errors, ms }).catch(() => null)
  return result
}

/** Takes the checks out of a turn's events. One from a turn that is long over is left alone. */
export function noteCheckEvent(event: unknown): void {
  if (!isRecord(event) || event['type'] !== 'response.artifact_check') return
  const { at_ms: at, timeout_s: timeout } = event
  const seconds = typeof timeout === 'number' && timeout > 0 ? timeout : DEFAULT_TIMEOUT_S
  if (typeof at === 'number' && Date.now() > at + seconds * 1000) return
  void runPageCheck(event)
}
