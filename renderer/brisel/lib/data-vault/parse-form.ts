import { isRecord, type JsonRecord, parseJson } from '../../../../shared/json'
import { messageOf } from '../../../lib/message-of'

/** Reads what an agent wrote as a form. Agents take the rules of JSON lightly. */
export type ParsedForm =
  | { readonly spec: JsonRecord; readonly error: null }
  | { readonly spec: null; readonly error: string }

export function parseDataVaultFormSpec(text: unknown): ParsedForm {
  if (typeof text !== 'string' || text.trim() === '') return { spec: null, error: 'empty spec' }
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    const repaired = parseJson(repairLenientJson(text))
    return isRecord(repaired)
      ? { spec: repaired, error: null }
      : { spec: null, error: messageOf(error) }
  }
  if (isRecord(value)) return { spec: value, error: null }
  const kind = Array.isArray(value) ? 'array' : value === null ? 'null' : typeof value
  return { spec: null, error: `Spec must be a JSON object (got ${kind})` }
}

export function repairLenientJson(text: string): string {
  const plain = text
    .replace(/^\s*```(?:json|data-vault-form|javascript|js)?\s*\n/, '')
    .replace(/(?<!\s)\s*```\s*$/, '')
    .replaceAll(/[‘’‚‛′‵]/g, "'")
    .replaceAll(/[“”„‟″‶]/g, '"')
  return stripComments(plain)
    .replaceAll(/([:,[]\s*)'((?:[^'\\]|\\.)*)'/g, (whole: string, before: string, body: string) =>
      body.includes('"') ? whole : `${before}"${body}"`,
    )
    .replaceAll(/,(\s*[}\]])/g, '$1')
}

/** Leaves alone what looks like one inside a string. */
const stripComments = (text: string): string =>
  text.replaceAll(
    /("(?:[^"\\]|\\[\s\S])*"?|'(?:[^'\\]|\\[\s\S])*'?)|\/\/[^\n]*|\/\*[\s\S]*?(?:\*\/|$)/g,
    (_whole, quoted: string | undefined) => quoted ?? '',
  )

const FENCE = /```data-vault-form[ \t]*\r?\n([\s\S]*?)\r?\n[ \t]*```/g

/**
 * The last form in a message. Null where there is none.
 * @planned
 */
export function extractLastDataVaultForm(text: string): ParsedForm | null {
  const body = [...text.matchAll(FENCE)].at(-1)?.[1]
  return body === undefined ? null : parseDataVaultFormSpec(body)
}

const PATCH_FENCE = /```data-vault-form-patch[ \t]*\r?\n([\s\S]*?)\r?\n[ \t]*```/g

/** The changes of an open form that a text asks for. What does not parse changes nothing. */
export const patchesIn = (text: string): readonly JsonRecord[] =>
  [...text.matchAll(PATCH_FENCE)].flatMap(([, body]) => {
    const { spec } = parseDataVaultFormSpec(body)
    return spec ? [spec] : []
  })

/**
 * What a person reads of such a text while it still comes in: all but the changes, and nothing yet of
 * one that has only begun. It never takes back what it has shown.
 */
export const withoutPatches = (text: string): string =>
  text
    .replaceAll(PATCH_FENCE, '')
    .replace(/`(?:`|``[a-z-]*)?$|```data-vault-form-patch[\s\S]*$/, '')
    .trimStart()
