import { randomUUID } from 'node:crypto'
import { extname, relative } from 'node:path'
import { leadsInside, OPEN_TO_ALL, writeWhole } from '../../../node/files'
import { askGit } from '../git/git'
import { partMeant, textMeant } from '../../reading/written-text'
import type { Session } from '../records'
import type { Turn } from '../turn'
import { no, yes } from './done'
import type { Done } from './done'
import type { IsMeant } from '../edits/doubts'
import { editText, numbered } from '../edits/edit-text'
import { restLeftIn } from '../edits/left-out'
import { twiceWritten } from '../edits/written-twice'
import { linePatch } from './line-patch'
import { mayEdit } from './permission'
import { placeIn } from './place'
import { readTextFile } from './text-file'

interface Edit {
  readonly path: string
  /** Empty for a new file. */
  readonly old: string
  readonly next: string
}

const ANEW = 'To write all of it anew, remove it with a command first.'

/** What an agent knows of the files that it changes. */
interface Known {
  /** What was last read of each: one that changed since must be read again. */
  readonly seen: Map<string, string>
  readonly isMeant: IsMeant
}

export async function changeFile(
  turn: Turn,
  { path, old, next: written }: Edit,
  { seen, isMeant }: Known,
): Promise<Done> {
  const place = await placeIn(turn.session(), path)
  const file = await readTextFile(place)
  if (file.kind === 'other') return no(`${path} is no text in UTF-8. Change it with a command.`)
  const before = file.kind === 'none' ? null : file.text
  if (before === null && old !== '') {
    return no(`There is no file ${path}. To make it, leave old empty.`)
  }
  if (before && old.trim() === '') {
    return no(`${path} is there already: copy what you change from it into old. ${ANEW}`)
  }
  const known = seen.get(place)
  if (before !== null && known !== undefined && known !== before) {
    return no(`${path} has changed since you read it. Read it again.`)
  }
  const isEmpty = before === null || (before === '' && old === '')
  const next = isEmpty ? textMeant(path, written) : partMeant(path, old, written)
  const slip =
    restLeftIn(isMeant, { file: path, text: next, known: old }) ??
    twiceWritten(isMeant, before ?? '', old, next)
  if (slip !== null) return no(`Nothing was changed: ${slip}`)
  const edited = isEmpty
    ? ({ ok: true, text: await withUsualEnds(turn.session(), place, next) } as const)
    : editText(before, old, next)
  if (!edited.ok) return no(`Nothing was changed: ${edited.reason}`)
  if (!(await mayEdit(turn, path, place))) return no('The person does not allow this change.')
  // They may have thought about it for hours, and worked on the file meanwhile.
  const now = await readTextFile(place)
  if (now.kind !== file.kind || (now.kind === 'text' && now.text !== before)) {
    return no(`${path} has changed meanwhile. Read it again.`)
  }
  await writeWhole(place, edited.text, before === null ? OPEN_TO_ALL : undefined)
  seen.set(place, edited.text)
  show(turn, path, before, edited.text)
  if (before === null) return yes(`Made ${path}.`)
  return yes(`Changed ${path}. ${changedPlace(before, edited.text, next)}`)
}

/** Files of one kind end their lines alike in a repository. A script with those of Windows runs nowhere else. */
async function withUsualEnds({ workspaces }: Session, place: string, text: string) {
  const plain = text.replaceAll('\r\n', '\n')
  const ending = extname(place)
  const home = workspaces.find(({ workspace_path: path }) => leadsInside(relative(path, place)))
  if (!home || ending === '') return plain
  const kin = ['ls-files', '--eol', '--', `*${ending}`] as const
  const listed = (await askGit(home.workspace_path, kin)) ?? ''
  const count = (end: string) => listed.split(` w/${end} `).length
  return count('crlf') > count('lf') ? plain.replaceAll('\n', '\r\n') : plain
}

function show(turn: Turn, path: string, before: string | null, text: string) {
  const change =
    before === null
      ? { path, kind: 'add', diff: text }
      : { path, kind: 'update', diff: linePatch(path, before, text) }
  const about = { type: 'file_change', title: path, item_id: randomUUID() } as const
  turn.tell({ ...about, phase: 'completed', data: { changes: [change], path } })
}

/** A model that copied a line too few has doubled it, and sees it here alone. */
function changedPlace(before: string, after: string, next: string) {
  const [old, lines] = [before.split('\n'), after.split('\n')]
  const first = lines.findIndex((line, at) => line !== old[at])
  const end = Math.max(0, first) + next.split('\n').length + 2
  return `Now there:\n${numbered(lines, Math.max(0, first - 2), end)}`
}
