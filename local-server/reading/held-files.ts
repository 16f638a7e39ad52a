import { wholeText } from './document-text'
import type { DocumentText } from './document-text'

/** A file within another: sent with a letter, or packed into an archive. */
export interface HeldFile {
  readonly name: string
  readonly bytes: Uint8Array
}

export type ReadHeld = (files: readonly HeldFile[]) => Promise<HeldText>

interface HeldText {
  readonly text: string
  readonly isCut: boolean
  /** How many of them could be read. */
  readonly count: number
}

const MOST_NAMED = 200
/** Of less than this, nobody learns what a file is about. */
const LEAST_ROOM = 200
/** Who reads a thousand documents to the end is given up, and then not even the first of them is known. */
const MOST_MS = 10_000

/** What all of them say, one after the other. A long one leaves room for those behind it. */
export async function heldText(
  files: readonly HeldFile[],
  most: number,
  read: (bytes: Uint8Array, most: number) => Promise<DocumentText | null> | null,
): Promise<HeldText> {
  const parts: string[] = []
  const unread: string[] = []
  let isCut = false
  let room = most
  const end = performance.now() + MOST_MS
  for (const [at, { name, bytes }] of files.entries()) {
    if (room < Math.min(most, LEAST_ROOM) || performance.now() > end) {
      isCut = true
      break
    }
    const share = at === files.length - 1 ? room : Math.ceil(room / 2)
    const found = await read(bytes, share)
    if (!found) {
      unread.push(name)
      continue
    }
    const text = wholeText(found).trim()
    room = Math.max(0, room - text.length)
    isCut ||= found.isCut
    parts.push(`[The file ${name}]\n${text}${found.isCut ? '\n[The rest of it is left out.]' : ''}`)
  }
  const more = unread.length > MOST_NAMED ? ` and ${unread.length - MOST_NAMED} more` : ''
  const named = unread.slice(0, MOST_NAMED).join(', ')
  const others = named && `[Also in it, but not to be read as text: ${named}${more}]`
  return {
    text: [...parts, others].filter(Boolean).join('\n\n'),
    isCut,
    count: parts.length,
  }
}
