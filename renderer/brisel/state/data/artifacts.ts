/** What the agent made, in all projects. */
import { createLatest } from '../../../lib/latest'
import { createStore, useSelected, useStore } from '../../../lib/store'
import { deleteArtifact, fetchArtifactsStrict } from '../../api/artifacts'
import { sameArtifact } from '../../lib/artifacts/artifact-files'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import {
  isWidgetArtifact,
  readArtifact,
  type ArtifactRecord,
} from '../../lib/artifacts/artifact-kinds'
import type { TurnStep } from '../../lib/turn/types'
import { giveUp, lookAgain, type ListStatus } from '../store/list-status'

type Artifacts = readonly ArtifactRecord[]

export const artifacts = createStore<Artifacts>([])
/** Until the server has told its list once, nothing can be said to be missing in it. */
export const artifactsStatus = createStore<ListStatus>('loading')

const look = createLatest()
let isLoading = false

/** @returns false when they cannot be had now */
export async function reloadArtifacts(): Promise<boolean> {
  const isLatest = look()
  isLoading = true
  lookAgain(artifactsStatus)
  const answer = await fetchArtifactsStrict().catch(() => null)
  if (!isLatest()) return true
  isLoading = false
  if (!answer) return giveUp(artifactsStatus)
  artifacts.set(answer)
  artifactsStatus.set('ready')
  return true
}

/** Changes the list at once. What is being loaded may be older than that, and is asked for again. */
export function changeArtifacts(change: (artifacts: Artifacts) => Artifacts): void {
  const before = artifacts.get()
  const next = change(before)
  if (next === before) return
  artifacts.set(next)
  if (isLoading) void reloadArtifacts()
}

/** How many the library has of a kind. Small apps of a conversation are no part of it. */
export const useArtifactCount = (
  isCounted: (artifact: ArtifactRecord) => boolean = () => true,
): number =>
  useSelected(
    artifacts,
    (all) => all.filter((one) => !isWidgetArtifact(one) && isCounted(one)).length,
  )

const knownIn = (all: Artifacts, artifact: ArtifactRecord): ArtifactRecord =>
  all.find((one) => sameArtifact(one, artifact)) ?? artifact

/** The list knows more of an artifact than the step that made it, and hears when it changes. */
export const useKnownArtifact = (artifact: ArtifactRecord): ArtifactRecord =>
  knownIn(useStore(artifacts), artifact)
export const knownArtifact = (artifact: ArtifactRecord): ArtifactRecord =>
  knownIn(artifacts.get(), artifact)

/** Calls back when it has another version than before, until the returned function is called. */
export function onArtifactChange(artifact: ArtifactRecord, changed: () => void): () => void {
  const timeOf = () => artifacts.get().find((one) => sameArtifact(one, artifact))?.mtime
  let known = timeOf() ?? artifact.mtime
  return artifacts.subscribe(() => {
    const now = timeOf()
    if (now === undefined || now === known) return
    known = now
    changed()
  })
}

/** Whether it was deleted since a message spoke of it. */
export function useIsArtifactGone(artifact: ArtifactRecord): boolean {
  const isListed = useStore(artifacts).some((one) => sameArtifact(one, artifact))
  // Lists leave small apps of the conversation out.
  const isExpected = artifactUuid(artifact) !== '' && !isWidgetArtifact(artifact)
  return useStore(artifactsStatus) === 'ready' && isExpected && !isListed
}

/** Lists show the name at once that somebody gives it. */
export const renameListedArtifact = (id: string, title: string): void =>
  changeArtifacts((all) => {
    const isNews = (one: ArtifactRecord) => artifactUuid(one) === id && one.title !== title
    return all.some(isNews) ? all.map((one) => (isNews(one) ? { ...one, title } : one)) : all
  })

export async function deleteListedArtifact(artifact: ArtifactRecord): Promise<void> {
  await deleteArtifact(artifact)
  changeArtifacts((all) => all.filter((one) => !sameArtifact(one, artifact)))
  void reloadArtifacts()
}

/** What a running turn makes or changes is listed before its end. */
export function noteArtifactSteps(steps: readonly TurnStep[]): void {
  const made = new Map(
    steps.flatMap((step) =>
      step.badge === 'Artifact' && step.data.path
        ? [[step.data.path, readArtifact(step.data)] as const]
        : [],
    ),
  )
  if (made.size === 0) return
  changeArtifacts((all) => {
    const known = new Set(all.map(({ path }) => path))
    const fresh = [...made.values()].filter(({ path }) => !known.has(path))
    const isNewer = ({ path = '', mtime = 0 }: ArtifactRecord) =>
      (made.get(path)?.mtime ?? 0) > mtime
    if (fresh.length === 0 && !all.some(isNewer)) return all
    const changed = all.map((one) => (isNewer(one) ? { ...one, ...made.get(one.path ?? '') } : one))
    return [...fresh, ...changed]
  })
}
