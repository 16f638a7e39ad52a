/**
 * What a page of the agent keeps by itself, with `localStorage` or `sessionStorage`. Its frame has no
 * origin, and so no such place: the page finds its content in the frame's name, the only thing that is
 * there before its first line runs and that also outlasts a reload.
 */
import { asList, isRecord, parseJson } from '../json'

/** As browsers count it: the letters of all names and values. */
export const MOST_KEPT_LETTERS = 5 * 1024 * 1024

export type KeptContent = ReadonlyMap<string, string>
/** Null for what was taken away. */
export type KeptChange = readonly [name: string, value: string | null]

interface KeptInFrame {
  readonly local: KeptContent
  /** Ends with the frame. */
  readonly session: KeptContent
}

const MARK = 'brisel-kept:'

export const frameNameOf = ({ local, session }: KeptInFrame): string =>
  MARK + JSON.stringify({ local: [...local], session: [...session] })

/** Null where nobody keeps anything for the page. */
export function readFrameName(name: string): KeptInFrame | null {
  const kept = name.startsWith(MARK) ? parseJson(name.slice(MARK.length)) : null
  if (!isRecord(kept)) return null
  return {
    local: contentAfter(new Map(), kept['local']),
    session: contentAfter(new Map(), kept['session']),
  }
}

/** Takes only what can have come from a page's storage. */
export const readKeptChanges = (value: unknown): readonly KeptChange[] =>
  asList(value).filter(
    (one): one is KeptChange =>
      Array.isArray(one) &&
      typeof one[0] === 'string' &&
      (one[1] === null || typeof one[1] === 'string'),
  )

export function contentAfter(content: KeptContent, changes: unknown): Map<string, string> {
  const next = new Map(content)
  for (const [name, value] of readKeptChanges(changes)) {
    if (value === null) next.delete(name)
    else next.set(name, value)
  }
  return next
}

/** What makes one content of another. */
export const changesTo = (next: KeptContent, before: KeptContent): readonly KeptChange[] =>
  [...new Set([...before.keys(), ...next.keys()])]
    .filter((name) => before.get(name) !== next.get(name))
    .map((name) => [name, next.get(name) ?? null] as const)

export const lettersIn = (content: KeptContent): number =>
  [...content].reduce((sum, [name, value]) => sum + name.length + value.length, 0)
