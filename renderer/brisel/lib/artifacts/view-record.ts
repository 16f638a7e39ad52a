/*
 * Turns an untyped message of a page into a record of where its reader was, or into null. A bad
 * path or key among the inputs refuses the whole record, while a bad hash or container only
 * empties that field. Texts are clipped and offsets normalised on the way.
 */
import { asList, isRecord, textOf } from '../../../../shared/json'
import {
  clip,
  ID_STEP,
  KEY_CODES,
  LIMITS,
  scrollOffset,
  TAG_STEP,
  type ViewInput,
  type ViewRecord,
} from '../../../../shared/web-page/preview-view'

/**
 * An id may stand only as the first step: "#menu/li:2" passes, "div:0/#a" does not.
 */
function isPath(value: unknown): value is string {
  if (typeof value !== 'string' || value === '' || value.length > LIMITS.path) return false
  const steps = value.split('/')
  return (
    steps.length <= LIMITS.steps &&
    steps.every((step, index) => TAG_STEP.test(step) || (index === 0 && ID_STEP.test(step)))
  )
}

function readInput(value: unknown): ViewInput | null {
  if (!isRecord(value)) return null
  const { type, key, path, label } = value
  // Own keys only, or inherited names such as "toString" would pass as keys.
  if (type === 'key' && typeof key === 'string' && Object.hasOwn(KEY_CODES, key)) {
    return { type, key, shiftKey: value['shiftKey'] === true }
  }
  return type === 'click' && isPath(path)
    ? { type, path, label: clip(textOf(label), LIMITS.label) }
    : null
}

/** What a page says of its reader's place, as far as it keeps to the rules. Null where it doesn't. */
export function parseViewRecord(message: unknown): ViewRecord | null {
  if (!isRecord(message) || message['type'] !== 'view') return null
  const told = asList(message['inputs'])
  const overflow = message['overflow'] === true || told.length > LIMITS.inputs
  // Too long a list is dropped before it is read, so a bad input in it no longer refuses the
  // record.
  const inputs = overflow ? [] : told.map(readInput)
  // Half of the way leads somewhere else.
  if (!inputs.every((input) => input !== null)) return null
  const { hash, container, heading } = message
  const isHash = typeof hash === 'string' && hash.startsWith('#') && hash.length <= LIMITS.hash
  return {
    type: 'view',
    hash: isHash ? hash : '',
    scrollX: scrollOffset(message['scrollX']),
    scrollY: scrollOffset(message['scrollY']),
    container:
      isRecord(container) && isPath(container['path'])
        ? {
            path: container['path'],
            top: scrollOffset(container['top']),
            left: scrollOffset(container['left']),
          }
        : null,
    inputs,
    overflow,
    heading: clip(textOf(heading), LIMITS.heading),
  }
}
