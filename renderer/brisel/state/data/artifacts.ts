/** What the agent made, in all projects. */
import { createStore } from '../../../lib/store'
import { fetchArtifactsStrict } from '../../api/artifacts'
import { readArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { TurnStep } from '../../lib/turn/types'

type Artifacts = readonly ArtifactRecord[]

export const artifacts = createStore<Artifacts>([])
export const artifactsLoaded = createStore(false)

/** Only the answer to the latest question counts. */
let latest = 0
let isLoading = false

export async function reloadArtifacts(): Promise<void> {
  latest += 1
  const mine = latest
  isLoading = true
  const answer = await fetchArtifactsStrict().catch(() => null)
  if (mine !== latest) return
  isLoading = false
  if (answer) artifacts.set(answer)
  artifactsLoaded.set(true)
}

/** Changes the list at once. What is being loaded may be older than that, and is asked for again. */
export function changeArtifacts(change: (artifacts: Artifacts) => Artifacts): void {
  const before = artifacts.get()
  const next = change(before)
  if (next === before) return
  artifacts.set(next)
  if (isLoading) void reloadArtifacts()
}

export function removeArtifact(path: string): void {
  if (artifacts.get().some((one) => one.path === path)) {
    changeArtifacts((all) => all.filter((one) => one.path !== path))
  } else void reloadArtifacts()
}

/** Takes over a changed or renamed artifact by its path. */
export const updateArtifact = (changed: ArtifactRecord): void =>
  changeArtifacts((all) =>
    all.some(({ path }) => path === changed.path)
      ? all.map((one) => (one.path === changed.path ? { ...one, ...changed } : one))
      : all,
  )

/** A running turn's artifacts are listed before its end. */
export function noteArtifactSteps(steps: readonly TurnStep[]): void {
  const made = steps.flatMap((step) =>
    step.badge === 'Artifact' && step.data.path ? [readArtifact(step.data)] : [],
  )
  const known = new Set(artifacts.get().map(({ path }) => path))
  const fresh = made.filter(({ path }) => !known.has(path))
  if (fresh.length > 0) changeArtifacts((all) => [...fresh, ...all])
}
