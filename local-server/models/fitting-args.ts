import { asRecord, asText, isRecord, isText, type JsonRecord } from '../../shared/json'
import { parseLoosely } from './begun-object'

/** Arguments as their tool's schema wants them. Some models write a list or a number as a text, or the only entry of a list alone. */
export const fittingArgs = (args: JsonRecord, schema: JsonRecord): JsonRecord =>
  Object.fromEntries(
    Object.entries(args).map(([name, value]) => {
      const type = asText(asRecord(asRecord(schema.properties)[name]).type)
      const meant = isText(value) ? readAs(type, value) : value
      return [name, type === 'array' && isRecord(meant) ? [meant] : meant]
    }),
  )

/** What a text of JSON holds, by the name in schemas. A text itself is taken as it is. */
const HELD: Readonly<Record<string, string>> = {
  array: 'object',
  object: 'object',
  integer: 'number',
  number: 'number',
  boolean: 'boolean',
}

function readAs(type: string, written: string): unknown {
  if (HELD[type] === undefined) return written
  const value = parseLoosely(type === 'boolean' ? written.toLowerCase() : written)
  if (typeof value === HELD[type]) return value
  return type === 'array' ? [written] : written
}

/** What a model is told that left out an argument, or whose arguments could not be read. */
export const missingArg = (name: string): string =>
  `${name} is missing. The arguments must be one whole JSON object. Nothing was done.`
