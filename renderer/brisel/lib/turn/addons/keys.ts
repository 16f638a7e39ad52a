/** By these a window knows its own messages to a running turn again. */
import { asList, asRecord, isText, textOf } from '../../../../../shared/json'
import { readStoredJson, writeStored } from '../../../../lib/storage'

/** Some servers number their ids. */
export const idText = (value: unknown): string | null => textOf(value) || null

/** The server takes a key of ours only in this form. */
export const isAddonKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value)

const OWN_KEYS = 'vekko.ownAddonKeys'

/**
 * The keys and ids of what this window offered, by conversation. Only those may be taken back, and
 * only this window puts them back in its queue: also when it was loaded anew while the turn ran.
 */
const ownKeys = new Map<string, readonly string[]>(readOwnKeys())

function readOwnKeys(): readonly (readonly [string, readonly string[]])[] {
  const stored = readStoredJson(OWN_KEYS, 'sessionStorage')
  return Object.entries(asRecord(stored)).map(([id, keys]) => [id, asList(keys).filter(isText)])
}

const keepOwnKeys = (): void =>
  void writeStored(OWN_KEYS, JSON.stringify(Object.fromEntries(ownKeys)), 'sessionStorage')

export function registerOwnAddonKey(key: unknown, conversationId = ''): void {
  const text = idText(key)
  if (text === null) return
  ownKeys.set(conversationId, [...(ownKeys.get(conversationId) ?? []), text])
  keepOwnKeys()
}

export function isOwnAddonKey(key: unknown): boolean {
  const text = idText(key)
  return text !== null && [...ownKeys.values()].some((keys) => keys.includes(text))
}

export function forgetOwnAddonKeys(conversationId = ''): void {
  if (ownKeys.delete(conversationId)) keepOwnKeys()
}
