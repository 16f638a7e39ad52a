import { asTyped, isHidden } from '../../reading/peoples-files'
import type { Task } from '../agent'
import { splitContext } from '../begin-turn'
import { quotesOthers } from '../repairs'

/** Paths as people write them: in quotes, between blanks, or amid letters of a script that has none. */
const PATHS = [
  /(?<=["'`“„«])[^"'`“”„»\n]+/g,
  /[^\s"'`“”„«»()<>,;]+/g,
  /[\p{Script=Latin}\d_.~/\\-]+/gu,
] as const

const plain = (path: string) => asTyped(path).toLowerCase().replaceAll('\\', '/')

/** What the app added to a message, or others said on a page, is none of the person's words. */
function pathsWritten({ history, input }: Task): ReadonlySet<string> {
  const said = history.flatMap(({ role, content }) => (role === 'user' ? [content] : []))
  const own = [...said, input].filter((text) => !quotesOthers(text))
  const paths = own.flatMap((text) => {
    const { shown } = splitContext(text)
    return PATHS.flatMap((path) => shown.match(path) ?? [])
  })
  return new Set(
    paths.map((path) =>
      plain(path)
        .replace(/^(?:[@~/]|\.\/)+/, '')
        .replace(/[/.:!?]+$/, ''),
    ),
  )
}

const written = new WeakMap<Task, ReadonlySet<string>>()

/**
 * Whether the person named a hidden file in a message, or a hidden folder around it.
 *
 * @param way from a folder to the file, where both really lie. The folder may be hidden itself.
 */
export function isNamedByPerson(task: Task, folder: string, way: string): boolean {
  const paths = written.get(task) ?? pathsWritten(task)
  written.set(task, paths)
  const [above, below] = [folder, way].map((path) => plain(path).split('/'))
  const names = [...(above ?? []), ...(below ?? [])]
  const hidden = names.length - (below ?? []).length + (below ?? []).findIndex(isHidden)
  // Who names one file in it has not named the others.
  return names.some(
    (_, end) =>
      end >= hidden &&
      names.some(
        (__, start) => start <= hidden && paths.has(names.slice(start, end + 1).join('/')),
      ),
  )
}
