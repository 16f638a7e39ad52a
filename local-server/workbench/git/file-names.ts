import { join, sep } from 'node:path'

/** Where bytes stand that are no text. Alone, such signs mean nothing else, and JSON keeps them. */
const STRAY = 0xdc00

/**
 * On some systems the name of a file is any row of bytes, and older ones are often no UTF-8. Every name
 * that is told here leads back to its file.
 */
export function nameOf(bytes: Buffer): string {
  const text = bytes.toString('utf8')
  if (!text.includes('\ufffd') || Buffer.from(text).equals(bytes)) return text
  return Array.from(bytes, (byte) => String.fromCharCode(byte < 0x80 ? byte : STRAY + byte)).join(
    '',
  )
}

/** Programs can only be given such names as arguments. */
export const isText = (name: string) => !/\p{Surrogate}/u.test(name)

export const bytesOf = (name: string): Buffer =>
  isText(name)
    ? Buffer.from(name)
    : Buffer.from(Array.from({ length: name.length }, (_, at) => name.charCodeAt(at) & 0xff))

/** For whoever reads or writes the file itself. */
export const placeIn = (folder: string, name: string): string | Buffer =>
  isText(name) ? join(folder, name) : Buffer.concat([Buffer.from(`${folder}${sep}`), bytesOf(name)])

/** What git lists with `-z`. */
export function listed(output: Buffer): readonly string[] {
  const names: string[] = []
  for (let from = 0; from < output.length;) {
    const end = output.indexOf(0, from)
    const to = end === -1 ? output.length : end
    if (to > from) names.push(nameOf(output.subarray(from, to)))
    from = to + 1
  }
  return names
}

const MOST_NAMED = 5

/** For a sentence. */
export const namesOf = (paths: readonly string[]) =>
  paths.length > MOST_NAMED
    ? `${paths.slice(0, MOST_NAMED).join(', ')} (+${paths.length - MOST_NAMED})`
    : paths.join(', ')
