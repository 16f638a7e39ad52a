/** What went wrong in pages that a person had open: the agent hears of it with their next message. */
import type { PageProblem } from '../../lib/artifacts/page-problems'

interface FailedPage {
  readonly title: string
  readonly problems: readonly PageProblem[]
}

const HEADING =
  '[what went wrong in pages that the person had open — Vekko-only context, do not echo back]'

/** By the task in which the page was made, and the page. */
const failed = new Map<string, Map<string, FailedPage>>()

export function notePageProblems(taskId: string | null, pageId: string, page: FailedPage): void {
  if (taskId === null || pageId === '') return
  const pages = failed.get(taskId) ?? new Map<string, FailedPage>()
  failed.set(taskId, pages)
  if (page.problems.length > 0) pages.set(pageId, page)
  else pages.delete(pageId)
}

const lineOf = ({ message, line }: PageProblem): string =>
  `- ${message.replaceAll(/\s+/g, ' ')}${line > 0 ? ` (line ${line})` : ''}`

/** Each fault is told once: the agent may have mended it since. */
export function takePageProblems(taskId: string): string {
  const pages = [...(failed.get(taskId)?.values() ?? [])]
  failed.delete(taskId)
  if (pages.length === 0) return ''
  return [
    HEADING,
    ...pages.flatMap(({ title, problems }) => [title, ...problems.map(lineOf)]),
  ].join('\n')
}
