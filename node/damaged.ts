import { isRecord, type JsonRecord, parseJson } from '../shared/json'
import { readTextOf } from './files'
import { keepAside, setAside, setFolderAside } from './set-aside'
import { putInPlace, withTemporary } from './write-file-atomic'

/** Each entry begins on a line of its own, as `writeJson` writes them. */
const NEXT_ENTRY = /\n (?=["[{])/

/** What can still be read of a damaged file, entry by entry. One of an object comes as an object. */
export const entriesLeftIn = (text: string): readonly unknown[] =>
  text
    .split(NEXT_ENTRY)
    .slice(1)
    .map((entry) => entry.trimEnd().replace(/\n[\]}]$|,$/, ''))
    .map((entry) => parseJson(entry.startsWith('"') ? `{${entry}}` : entry))
    .filter((entry) => entry !== undefined)

export const fieldsLeftIn = (text: string): JsonRecord =>
  Object.assign({}, ...entriesLeftIn(text).filter(isRecord))

/**
 * Reads a file of entries, each of which stands for itself. A damaged one is set aside as it is, and what is left
 * of it takes its place: one wrong byte must not cost all of them.
 */
export function readEntries<T extends object>(
  path: string,
  isWhole: (value: unknown) => value is T,
  leftOf: (text: string) => T,
): T | undefined {
  const text = readTextOf(path)
  if (text === null) {
    setFolderAside(path)
    return undefined
  }
  const value = parseJson(text)
  if (isWhole(value)) return value
  const left = leftOf(text)
  try {
    // On a full disk the file stays where it is.
    withTemporary(path, `${JSON.stringify(left, null, 1)}\n`, (temporary) => {
      if (Object.keys(left).length === 0) return setAside(path)
      keepAside(path)
      putInPlace(temporary, path)
    })
    console.error(`${path} is damaged. As it was, it was set aside.`)
  } catch (error) {
    console.error(`${path} is damaged, and could not be set aside:`, error)
  }
  return left
}
