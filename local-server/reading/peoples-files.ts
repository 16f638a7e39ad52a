import { isUtf8 } from 'node:buffer'
import { lstat, readdir, realpath } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { decodeText } from '../../shared/text/plain-text'
import { orIfMissing, readForeign } from '../../node/files'

/** Settings, keys and histories have such names. */
export const isHidden = (path: string) => path.split(/[\\/]/).some((name) => name.startsWith('.'))

/**
 * The same for a file in a folder, which may be hidden itself. A link, or a short name, may lead to a hidden one.
 * What isn't there counts as hidden.
 */
export async function isHiddenIn(folder: string, file: string): Promise<boolean> {
  try {
    const [home, real] = await Promise.all([realpath(folder), realpath(file)])
    return isHidden(relative(home, real))
  } catch {
    return true
  }
}

/** Models write plain blanks and whole letters. Names from a Mac have a blank of their own before "AM", and letters in parts. */
export const asTyped = (name: string) => name.normalize('NFC').replaceAll(/\s/g, ' ')

/** A path that somebody typed, as it stands on the disk. An exact name comes before one that is alike. */
export async function pathAsTyped(path: string): Promise<string> {
  const parent = dirname(path)
  const isThere = await lstat(path).then(Boolean, () => false)
  if (isThere || parent === path) return path
  const folder = await pathAsTyped(parent)
  const [typed, names] = [basename(path), await readdir(folder).catch(() => [])]
  const exact = names.find((name) => name === typed)
  const alike = exact ?? names.find((name) => asTyped(name) === asTyped(typed))
  return join(folder, alike ?? typed)
}

const LINE_END = /\r\n?|\n/g

/**
 * A file's words, in whatever letters they were written, and with plain line ends. Null where it holds none. A pipe
 * reads as empty.
 */
export const readWords = async (path: string, locale: SupportedLocale): Promise<string | null> =>
  decodeText(await readForeign(path), locale)?.replaceAll(LINE_END, '\n') ?? null

const MARK = '\uFEFF'

/**
 * A new text for a file, so written that the programs which wrote it before take it for theirs: with a mark where it
 * had one or was no UTF-8, and with the line ends that it had.
 */
export async function asWrittenBefore(path: string, text: string): Promise<string> {
  const before = await orIfMissing(readForeign(path), null)
  if (!before) return text
  const isMarked = before.subarray(0, 3).equals(Buffer.from(MARK)) || !isUtf8(before)
  const lines = withEndsOf(decodeText(before, 'en') ?? '', text.replace(/^\uFEFF/, ''))
  return `${isMarked ? MARK : ''}${lines}`
}

/** Tables have rows that end as Windows has it, and in their cells lines that do not. */
function withEndsOf(before: string, text: string): string {
  if (!before.includes('\r')) return text
  const ends = before.match(LINE_END) ?? []
  const old = before.split(LINE_END)
  const lines = text.split(LINE_END)
  const known = new Map(ends.map((end, at) => [old[at], end]))
  const usual = 2 * ends.filter((end) => end === '\r\n').length >= ends.length ? '\r\n' : '\n'
  const endOf = (line: string, at: number) =>
    (lines.length === old.length ? ends[at] : known.get(line)) ?? usual
  return lines.map((line, at) => (at === lines.length - 1 ? line : line + endOf(line, at))).join('')
}
