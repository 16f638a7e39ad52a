import { extname } from 'node:path'

/** Leaves room for a number within what file systems allow. */
const MAX_BYTES = 200

/** A file's name, cut to what fits. A number can stand between its parts. */
export function shortNameParts(name: string): readonly [stem: string, ending: string] {
  const own = extname(name)
  const ending = Buffer.byteLength(own) < MAX_BYTES ? own : ''
  const stem = name.slice(0, name.length - ending.length)
  return [cut(stem, MAX_BYTES - Buffer.byteLength(ending)), ending]
}

/** The longest start of whole characters. */
function cut(text: string, bytes: number): string {
  let start = ''
  let length = 0
  for (const sign of text) {
    length += Buffer.byteLength(sign)
    if (length > bytes) break
    start += sign
  }
  return start.trimEnd()
}
