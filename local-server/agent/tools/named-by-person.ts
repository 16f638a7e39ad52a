import { asTyped, isHidden } from '../../reading/peoples-files'
import type { Task } from '../agent'
import { splitContext } from '../begin-turn'
import { quotesOthers } from '../repairs'
import type { Workplace } from './tool'

/** Paths as people write them: in quotes, between blanks, or amid letters of a script that has none. */
const PATHS = [
  /(?<=["'`“„«])[^"'`“”„»\n]+/g,
  /[^\s"'`“”„«»()<>,;]+/g,
  /[\p{Script=Latin}\d_.~/\\-]+/gu,
] as const

const plain = (path: string) => asTyped(path).toLowerCase().replaceAll('\\', '/')

/** What the app added to a message, or others said on a page, is none of the person's words. */
const pathsIn = (messages: readonly string[]): readonly string[] =>
  messages
    .filter((text) => !quotesOthers(text))
    .flatMap((text) => {
      const { shown } = splitContext(text)
      return PATHS.flatMap((path) => shown.match(path) ?? [])
    })
    .map((path) =>
      plain(path)
        .replace(/^(?:[@~/]|\.\/)+/, '')
        .replace(/[/.:!?]+$/, ''),
    )

/** A long conversation is looked through once for each of its turns. */
const known = new WeakMap<Task, ReadonlySet<string>>()

function pathsWritten({ task, stage }: Workplace): ReadonlySet<string> {
  const said = task.history.flatMap(({ role, content }) => (role === 'user' ? [content] : []))
  const paths = known.get(task) ?? new Set(pathsIn([...said, task.input]))
  known.set(task, paths)
  const added = stage.addonsRead()
  return added.length === 0 ? paths : new Set([...paths, ...pathsIn(added)])
}

/**
 * Whether the person named a hidden file in a message, or a hidden folder around it.
 *
 * @param way from a folder to the file, where both really lie. The folder may be hidden itself.
 */
export function isNamedByPerson(place: Workplace, folder: string, way: string): boolean {
  const paths = pathsWritten(place)
  const above = plain(folder).split('/')
  const below = plain(way).split('/')
  const names = [...above, ...below]
  const hidden = above.length + below.findIndex(isHidden)
  const isWritten = (start: number, end: number) => paths.has(names.slice(start, end).join('/'))
  // Who names one file in it has not named the others.
  return names.some(
    (_, last) => last >= hidden && names.some((__, at) => at <= hidden && isWritten(at, last + 1)),
  )
}
