import { isUtf8 } from 'node:buffer'
import { realpath } from 'node:fs/promises'
import { relative } from 'node:path'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { decodeText } from '../../shared/plain-text'
import { orIfMissing, readForeign } from '../../node/files'

/** Settings, keys and histories have such names. */
export const isHidden = (path: string) => path.split(/[\\/]/).some((name) => name.startsWith('.'))

/** The same for a file in a folder, which may be hidden itself. A link, or a short name, may lead to a hidden one. */
export async function isHiddenIn(folder: string, file: string): Promise<boolean> {
  const [home, real] = await Promise.all([realpath(folder), realpath(file)])
  return isHidden(relative(home, real))
}

/** A file's words, in whatever letters they were written. Null where it holds none. A pipe reads as empty. */
export const readWords = async (path: string, locale: SupportedLocale): Promise<string | null> =>
  decodeText(await readForeign(path), locale)

const MARK = '\uFEFF'

/**
 * A new text for a file, so written that the programs which wrote it before take it for theirs: with a mark where it
 * had one or was no UTF-8, and with the line ends that it had.
 */
export async function asWrittenBefore(path: string, text: string): Promise<string> {
  const before = await orIfMissing(readForeign(path), Buffer.alloc(0))
  const isMarked = before.subarray(0, 3).equals(Buffer.from(MARK)) || !isUtf8(before)
  const hasWindowsEnds = before.includes('\r\n') && !/(?<!\r)\n/.test(before.toString('latin1'))
  const plain = text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
  const lines = hasWindowsEnds ? plain.replaceAll('\n', '\r\n') : text.replace(/^\uFEFF/, '')
  return `${isMarked ? MARK : ''}${lines}`
}
