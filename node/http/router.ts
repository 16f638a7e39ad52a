import type { Call } from './calls'
import type { Reply } from './replies'

export type Handler = (call: Call) => Reply | Promise<Reply>

export interface Route {
  readonly method: string
  readonly parts: readonly string[]
  readonly handler: Handler
}

/**
 * A route such as `GET /projects/{id}/files/{path*}`. A name in braces takes one segment, with a
 * star all that are left. Of two routes that fit, the first in the table answers.
 */
export function route(pattern: `${string} /${string}`, handler: Handler): Route {
  const [method = '', path = ''] = pattern.split(' ')
  return { method, parts: segments(path), handler }
}

const segments = (path: string) => path.split('/').filter((part) => part !== '')

/** Trailing slashes do not count: callers write most paths both ways. */
export function findRoute(routes: readonly Route[], method: string, path: string) {
  const given = decode(segments(path))
  if (!given) return null
  for (const candidate of routes) {
    if (candidate.method !== method) continue
    const params = match(candidate.parts, given)
    if (params) return { handler: candidate.handler, params }
  }
  return null
}

function decode(parts: readonly string[]): readonly string[] | null {
  try {
    return parts.map((part) => decodeURIComponent(part))
  } catch {
    return null
  }
}

function match(pattern: readonly string[], given: readonly string[]) {
  const params: Record<string, string> = {}
  for (const [index, part] of pattern.entries()) {
    const value = given[index]
    if (value === undefined) return null
    if (part.endsWith('*}')) {
      params[part.slice(1, -2)] = given.slice(index).join('/')
      return params
    }
    if (part.startsWith('{')) params[part.slice(1, -1)] = value
    else if (part !== value) return null
  }
  return pattern.length === given.length ? params : null
}
