import { asRecord, type JsonRecord, parseJson, parseRecord } from '../../shared/json'
import type { ModelCall } from './model'

/** The arguments of a call. What broke off must not be done by halves. */
export function readArgs(written: string): Pick<ModelCall, 'args' | 'begun'> {
  const args = parseRecord(written)
  return args ? { args } : { args: {}, begun: readBegunObject(written) }
}

/** Reads a JSON object that broke off, with what had come of its last text. Empty where nothing can be made of it. */
export function readBegunObject(written: string): JsonRecord {
  const open: string[] = []
  let isInText = false
  let end = written.length
  for (let at = 0; at < end; at += 1) {
    const sign = written[at]
    if (isInText && sign === '\\') {
      const length = lengthOfSign(written.slice(at, at + 6))
      if (at + length > end) end = at
      at += length - 1
    } else if (sign === '"') isInText = !isInText
    else if (isInText) continue
    else if (sign === '{') open.push('}')
    else if (sign === '[') open.push(']')
    else if (sign === '}' || sign === ']') open.pop()
  }
  const ends = [...(isInText ? ['"'] : []), ...open.toReversed()]
  return asRecord(parseJson(written.slice(0, end) + ends.join('')))
}

/** One beyond the first 65,536 is written as two, which mean nothing alone. */
const lengthOfSign = (escaped: string) =>
  escaped[1] !== 'u' ? 2 : /^\\ud[89ab]/i.test(escaped) ? 12 : 6
