/** Who can open the artifacts of an organisation, whose lists keep that back: kept for the session. */
import { asList, asRecord, type JsonRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore } from '../../../lib/store'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

const CACHE_KEY = 'brisel.artifactAudiences.v1'

/** By artifact, address and time of change: another of them may have another audience. */
export const audiences = createStore(asRecord(readStoredJson(CACHE_KEY, 'sessionStorage')))

export const audienceKeyOf = ({ id, path, publishedUrl, mtime }: ArtifactRecord): string =>
  `${id || path}|${publishedUrl}|${mtime ?? ''}`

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

/** @param told what the server says of it */
export function noteAudience(artifact: ArtifactRecord, told: JsonRecord): void {
  audiences.set({ ...audiences.get(), [audienceKeyOf(artifact)]: readAudience(told) })
  writeStored(CACHE_KEY, JSON.stringify(audiences.get()), 'sessionStorage')
}
