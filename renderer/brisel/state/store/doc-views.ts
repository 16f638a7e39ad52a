/** What people look at in the document beside a task. It travels along with their next message. */
import type { DocSelection, DocView } from '../../lib/artifacts/doc-request'
import type { DocContext } from '../../lib/turn/types'
import { workOf, type TaskWork } from './work'

interface Viewed {
  readonly view: DocView | null
  /** A selection goes with one message. */
  readonly sent: DocSelection | null
}

const views = new WeakMap<TaskWork, Viewed>()

const isSameSelection = (one?: DocSelection | null, other?: DocSelection | null): boolean =>
  Boolean(one && other) &&
  one?.quote === other?.quote &&
  String(one?.blockIds) === String(other?.blockIds)

const withoutSelection = (view: DocView): DocView => ({ ...view, selection: undefined })

export function rememberDocView(taskId: string, view: DocView): void {
  const work = workOf(taskId)
  const sent = views.get(work)?.sent ?? null
  // Once something else was selected, the same words can be meant anew.
  const isSent = isSameSelection(view.selection, sent)
  views.set(work, { view: isSent ? withoutSelection(view) : view, sent: isSent ? sent : null })
}

export const forgetDocView = (taskId: string): void => void views.delete(workOf(taskId))

/**
 * What the next message of the task tells of its document. A selection is told once.
 * @param request what the message asks for, if it comes from within a document
 */
export function takeDocContext(
  taskId: string,
  request: DocContext | null = null,
): DocContext | null {
  const work = workOf(taskId)
  const { view = null } = views.get(work) ?? {}
  if (view?.selection) views.set(work, { view: withoutSelection(view), sent: view.selection })
  if (!request) return view
  return view?.artifactId === request['artifactId'] ? { ...view, ...request } : request
}

/** The message never left: what was selected goes with the next try. */
export function returnDocContext(taskId: string, context: DocContext | null): void {
  const work = workOf(taskId)
  const { view = null, sent = null } = views.get(work) ?? {}
  if (!context?.['selection'] || !view || !sent || view.selection) return
  views.set(work, { view: { ...view, selection: sent }, sent: null })
}
