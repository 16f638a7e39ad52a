/** Who can open what was shared with some people: an organisation's list does not tell it of all. */
import { useEffect, useMemo } from 'react'
import { asList, asRecord, isRecord, type JsonRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'
import { fetchWorkspaceAudience } from '../../api/artifact-workspace'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { knownAudience } from '../../lib/sharing/audience'
import { accessModeOf } from '../../lib/sharing/share-audience'
import { fewAtOnce } from './few-at-once'

const CACHE_KEY = 'brisel.artifactAudiences.v1'

/** By artifact, address and time of change: another of them may have another audience. */
type Audiences = Readonly<Record<string, unknown>>

const readCache = (): Audiences => {
  const stored = readStoredJson(CACHE_KEY, 'sessionStorage')
  return asRecord(stored)
}
const audiences = createStore<Audiences>(readCache())

const keyOf = ({ id, path, publishedUrl, mtime }: ArtifactRecord): string =>
  `${id || path}|${publishedUrl}|${mtime ?? ''}`

const isAskedFor = (artifact: ArtifactRecord): boolean =>
  Boolean((artifact.id || artifact.path) && artifact.publishedUrl) &&
  accessModeOf(artifact) === 'restricted' &&
  knownAudience(artifact) === null

const readAudience = (answer: JsonRecord): JsonRecord =>
  answer['names'] === false
    ? { unknown: true }
    : {
        orgAllowed: answer['orgAllowed'] === true,
        allowedTeamIds: asList(answer['allowedTeamIds']),
        allowedUserIds: asList(answer['allowedUserIds']),
        accessEmails: asList(answer['accessEmails']),
        ownerOnly: answer['ownerOnly'] === true,
      }

/** What could not be had is asked for again when the library is opened again. */
const failed = new Set<string>()

const queue = fewAtOnce(async (artifact: ArtifactRecord) => {
  try {
    const audience = readAudience(await fetchWorkspaceAudience(artifact))
    audiences.set({ ...audiences.get(), [keyOf(artifact)]: audience })
    writeStored(CACHE_KEY, JSON.stringify(audiences.get()), 'sessionStorage')
  } catch {
    failed.add(keyOf(artifact))
  }
})

/** The artifacts with all that is known of their audiences. */
export function useAudiences(
  artifacts: readonly ArtifactRecord[],
  isOrganization: boolean,
): readonly ArtifactRecord[] {
  const known = useStore(audiences)
  useEffect(() => {
    if (!isOrganization) return
    for (const artifact of artifacts.filter(isAskedFor)) {
      const key = keyOf(artifact)
      if (!(key in audiences.get()) && !failed.has(key)) queue.add(artifact)
    }
  }, [artifacts, isOrganization])
  useEffect(
    () => () => {
      queue.clear()
      failed.clear()
    },
    [],
  )
  return useMemo(
    () =>
      isOrganization
        ? artifacts.map((artifact) => {
            const audience = isAskedFor(artifact) ? known[keyOf(artifact)] : undefined
            return isRecord(audience) && !audience['unknown']
              ? { ...artifact, ...audience, audienceRead: true }
              : artifact
          })
        : artifacts,
    [artifacts, known, isOrganization],
  )
}
