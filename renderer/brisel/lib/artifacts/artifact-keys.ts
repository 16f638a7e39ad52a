import { type JsonRecord, textOf } from '../../../../shared/json'

const UUID = /^([\da-f]{8})-?([\da-f]{4})-?([\da-f]{4})-?([\da-f]{4})-?([\da-f]{12})$/i

/** The same id in one form, 32 small digits. Empty for anything that is no UUID. */
export const normalizeUuid = (value: unknown): string =>
  UUID.exec(textOf(value))?.slice(1).join('').toLowerCase() ?? ''

export const artifactUuid = (artifact: JsonRecord): string =>
  normalizeUuid(artifact['id']) || normalizeUuid(artifact['stableId'])

/** How routes for things of any kind name an artifact: its kind, a slash, its id. */
export const artifactKeyFromUuid = (value: unknown): string => {
  const uuid = normalizeUuid(value)
  return uuid && `artifact/${uuid.replace(UUID, '$1-$2-$3-$4-$5')}`
}

/** Under which people's comments on it are kept. Empty for one from before there were any. */
export const commentsKeyOf = (artifact: JsonRecord): string =>
  textOf(artifact['artifactKey']) || artifactKeyFromUuid(artifactUuid(artifact))

/** The task that made it. */
export const artifactOriginConversationId = (artifact: JsonRecord): string =>
  textOf(artifact['originConversationId'])
