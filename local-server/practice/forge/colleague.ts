import { randomUUID } from 'node:crypto'
import { AS_WRITTEN_HERE } from '../../workbench/git/compare'
import { askGit } from '../../workbench/git/git'
import type { PullRequest, Thread } from './records'
import type { Repository } from './repositories'

/** Who reviews everything on the practice GitHub. */
export const COLLEAGUE = 'aino'

/** What nobody wants to find in the main branch. */
const LEFT_OVER = [
  [/\b(?:TODO|FIXME)\b/, 'Is this still to be done? Then let’s do it now, or make an issue of it.'],
  [/\bconsole\.log\(|\bdebugger\b/, 'Was this for trying things out? I’d leave it out.'],
] as const

/** Reads what was added, and says something about what was left over. Each line is spoken of once. */
export async function reviewed(
  { path }: Repository,
  { base, head, threads }: PullRequest,
): Promise<readonly Thread[]> {
  // Nobody reads a change that is too long for git's answer, either.
  const how = ['-c', 'core.quotePath=false', 'diff', '--unified=0', ...AS_WRITTEN_HERE]
  const patch = await askGit(path, [...how, `${base}...${head}`])
  const lines = addedLines(patch ?? '')
  const isThere = (one: { readonly path: string; readonly text: string }) =>
    lines.some((line) => line.path === one.path && line.text === one.text)
  const known = threads.map((thread) => ({ ...thread, outdated: !isThere(thread) }))
  const fresh = lines.flatMap((line) => {
    const body = LEFT_OVER.find(([pattern]) => pattern.test(line.text))?.[1]
    const isKnown = threads.some((one) => one.path === line.path && one.text === line.text)
    if (body === undefined || isKnown) return []
    const created_at = new Date().toISOString()
    return [{ id: randomUUID(), ...line, body, resolved: false, outdated: false, created_at }]
  })
  return [...known, ...fresh]
}

/** With their numbers in the new file. */
function addedLines(patch: string) {
  const lines: { path: string; line: number; text: string }[] = []
  let path = ''
  let next = 0
  let left = 0
  for (const text of patch.split('\n')) {
    const hunk = /^@@ -\S+ \+(\d+)(?:,(\d+))? @@/.exec(text)
    if (hunk) {
      next = Number(hunk[1])
      left = Number(hunk[2] ?? 1)
    } else if (left > 0 && text.startsWith('+')) {
      lines.push({ path, line: next, text: text.slice(1) })
      next += 1
      left -= 1
    } else if (text.startsWith('+++ b/')) {
      // A name with a blank in it ends with a tab.
      path = text.slice('+++ b/'.length).replace(/\t$/, '')
    }
  }
  return lines
}
