/*
 * Turns the edits that an agent reports, and whole diffs of git, into file paths with counts of
 * added and removed lines. An edit that brings a file's whole text is first rewritten as a patch,
 * so that the same counting serves for all. A git diff is cut into one part per file, and its name
 * is read from the headers.
 */
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import { lastPart } from '../../../../lib/last-part'
import type { CodingEvent } from '../../../api/coding/records/events'
import { remembered } from '../remembered'
import { countDiffLines, type LineCount } from './unified-diff'

/** What the agent did to one file. */
export interface FileChange extends LineCount {
  readonly path: string
  readonly kind: 'add' | 'delete' | 'update'
  readonly patch: string
}

const kindOf = (kind: unknown): FileChange['kind'] => {
  const word = isRecord(kind) ? kind['type'] : kind
  return word === 'add' || word === 'delete' ? word : 'update'
}

/** New and deleted files come as their whole text. */
function wholeFilePatch(kind: FileChange['kind'], text: string): string {
  // Without the test for empty text, split would return one empty string, and an empty new file
  // would count as one added line.
  if (kind === 'update' || text === '') return text
  // Only the final newline is removed, as it ends the last line rather than beginning another:
  // "one\ntwo\n" makes two lines.
  const lines = text.replace(/\n$/, '').split('\n')
  const count = lines.length
  return kind === 'add'
    ? [`@@ -0,0 +1,${count} @@`, ...lines.map((line) => `+${line}`)].join('\n')
    : [`@@ -1,${count} +0,0 @@`, ...lines.map((line) => `-${line}`)].join('\n')
}

function readChange(change: JsonRecord): FileChange {
  const kind = kindOf(change['kind'])
  const patch = wholeFilePatch(kind, textOf(change['diff']))
  return { path: textOf(change['path']), kind, patch, ...countDiffLines(patch) }
}

/** Never empty: an edit that doesn't say more names its file at least. */
export const fileChangesOf = remembered((event: CodingEvent): readonly FileChange[] => {
  const listed = recordsOf(event.data['changes']).map(readChange)
  const path = textOf(event.data['path']) || event.text || event.title
  const unsaid: FileChange = { path, kind: 'update', patch: '', additions: 0, deletions: 0 }
  return listed.length > 0 ? listed : [unsaid]
})

const VERBS = { add: 'created', delete: 'deleted', update: 'edited' } as const

export function fileChangeLabel({ kind, path }: FileChange) {
  const t = sharedTranslator('code')
  return { verb: t(`activity.step.${VERBS[kind]}`), target: lastPart(path) || t('activity.aFile') }
}

interface TurnFile extends LineCount {
  readonly path: string
}

/** Git quotes names that hold more than plain letters, byte by byte. */
function unquoted(name: string): string {
  const quoted = /^"(.*)"$/.exec(name)?.[1]
  // Git ends an unquoted name that holds spaces with a tab in these headers.
  if (quoted === undefined) return name.replace(/\t$/, '')
  // Percent signs are escaped first, so that those in the name survive the decoding. Each octal
  // byte then becomes a percent code: \303\274 turns into %c3%bc, which decodes to "ü".
  const escaped = quoted.replaceAll('%', '%25').replace(/\\([0-7]{3})/g, (_, octal: string) => {
    const byte = Number.parseInt(octal, 8)
    return `%${byte.toString(16).padStart(2, '0')}`
  })
  try {
    // Escapes such as \" lose their backslash only now, after the bytes have been read.
    return decodeURIComponent(escaped).replace(/\\(.)/g, '$1')
  } catch {
    // Bytes that aren't valid UTF-8 make the decoding throw; the name then stays as git escaped
    // it.
    return quoted
  }
}

const nameIn = (lines: readonly string[], sign: string, side: RegExp): string | undefined => {
  const line = lines.find((one) => one.startsWith(sign))
  const name = line && unquoted(line.slice(sign.length))
  return name === '/dev/null' ? undefined : name?.replace(side, '')
}

/** The files in a diff of git, each under the name that it has now, or had last. */
export const turnDiffFiles = (diff: string): readonly TurnFile[] =>
  diff
    .split(/^(?=diff --git )/m)
    .filter((part) => part.startsWith('diff --git '))
    .map((part) => {
      // Names are looked for only before the first hunk, because a removed line that begins with
      // two dashes would look like a header. Without a hunk the whole part is searched.
      const hunk = part.indexOf('\n@@')
      const head = part.slice(0, hunk < 0 ? undefined : hunk).split('\n')
      // The new name goes first, and the old one serves for deleted files, whose new side is
      // /dev/null. Binary files may have neither line, so the last resort is what follows " b/" in
      // the part.
      const path =
        nameIn(head, '+++ ', /^b\//) ?? nameIn(head, '--- ', /^a\//) ?? / b\/(.*)/.exec(part)?.[1]
      return { path: path ?? '', ...countDiffLines(part) }
    })
