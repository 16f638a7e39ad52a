import { isRecord, type JsonRecord, recordsOf } from '../../../../shared/json'
import type { DataVaultFormSpec } from './form'

/**
 * Changes an open form. A member replaces the old one, null removes it. Fields and methods change one
 * by one, by their names; a list of them changes nothing. A patch for another form takes its place.
 */
export function patchForm(spec: DataVaultFormSpec | null, patch: JsonRecord): DataVaultFormSpec {
  if (spec === null || spec['form_id'] !== patch['form_id']) return patch
  const { fields, methods, ...members } = patch
  return {
    ...merged(spec, members),
    ...(isRecord(fields) && { fields: mergeFieldsByName(spec['fields'], fields) }),
    ...(isRecord(methods) && { methods: mergeByKey(spec['methods'], 'id', methods, mergeMethod) }),
  }
}

export const mergeFieldsByName = (fields: unknown, changes: JsonRecord): readonly JsonRecord[] =>
  mergeByKey(fields, 'name', changes, merged)

function mergeMethod(method: JsonRecord, { fields, ...changes }: JsonRecord): JsonRecord {
  const changed = merged(method, changes)
  return isRecord(fields)
    ? { ...changed, fields: mergeFieldsByName(method['fields'], fields) }
    : changed
}

const merged = (record: JsonRecord, changes: JsonRecord): JsonRecord =>
  Object.fromEntries(
    Object.entries({ ...record, ...changes }).filter(([name]) => changes[name] !== null),
  )

/** What has changed stays in its place, and what is new comes last. */
function mergeByKey(
  list: unknown,
  key: 'id' | 'name',
  changes: JsonRecord,
  merge: (entry: JsonRecord, change: JsonRecord) => JsonRecord,
): readonly JsonRecord[] {
  const old = recordsOf(list)
  const known = new Set(old.map((entry) => String(entry[key])))
  const kept = old.flatMap((entry) => {
    const name = String(entry[key])
    const change = Object.hasOwn(changes, name) ? changes[name] : undefined
    if (change === null) return []
    return [isRecord(change) ? merge(entry, change) : entry]
  })
  const added = Object.entries(changes).flatMap(([name, change]) =>
    !known.has(name) && isRecord(change) ? [merge({ [key]: name }, change)] : [],
  )
  return [...kept, ...added]
}
