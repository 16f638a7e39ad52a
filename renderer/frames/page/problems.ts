/*
 * Hooks into the ways a page can fail and hands each failure to `tell` under a type of its own.
 * Errors, rejections and policy violations come from window listeners, while `console.error`,
 * `fetch` and `XMLHttpRequest` are replaced by versions that report and then do the original work.
 * Calls made through references taken before `reportProblems` runs go unseen.
 */
import type { Tell } from './tell'

const LONGEST_BODY = 300

const inWords = (value: unknown): string => {
  if (value instanceof Error) return value.message
  if (typeof value === 'string') return value
  try {
    // Undefined and functions yield no JSON, and a cycle throws: both end in `String`.
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** Where an error happened, as far as its trace says it. */
function placeOf(error: unknown): { readonly file: string; readonly line: number } {
  const stack = error instanceof Error ? (error.stack ?? '') : ''
  const [, file = '', line = ''] =
    /\(?((?:https?|blob|about|data):[^\s()]*?):(\d+):\d+\)?/.exec(stack) ?? []
  return { file, line: Number(line) }
}

function watchRequests(tell: Tell): void {
  const send = window.fetch
  window.fetch = async (target, options) => {
    const response = await send(target, options)
    if (response.status >= 400) {
      // What has been sent can't be read a second time.
      const { method, url } =
        target instanceof Request
          ? target
          : new Request(target, { method: options?.method ?? 'GET' })
      const report = (body: string) =>
        tell('http', { method, url, status: response.status, body: body.slice(0, LONGEST_BODY) })
      // Cloned before the page gets the response, since a body that was read can't be cloned.
      // Nothing waits for the text, so the page isn't held up.
      response
        .clone()
        .text()
        .then(report, () => report(''))
    }
    return response
  }
  window.XMLHttpRequest = class extends XMLHttpRequest {
    override open(
      method: string,
      url: string | URL,
      isAsync = true,
      user?: string | null,
      password?: string | null,
    ): void {
      this.addEventListener('load', () => {
        if (this.status >= 400) tell('http', { method, url: String(url), status: this.status })
      })
      super.open(method, url, isAsync, user, password)
    }
  }
}

/** Tells what goes wrong in the page. */
export function reportProblems(tell: Tell): void {
  const hearError = ({ target, message, filename, lineno }: ErrorEvent) => {
    if (!(target instanceof Element)) {
      tell('error', { message, file: filename, line: lineno })
      return
    }
    const url = target.getAttribute('src') ?? target.getAttribute('href')
    // A picture without an address is not missing one.
    if (url) tell('resource', { tagName: target.tagName, url: new URL(url, document.baseURI).href })
  }
  addEventListener('error', hearError, true)
  addEventListener('unhandledrejection', ({ reason }) => {
    tell('rejection', { message: inWords(reason), ...placeOf(reason) })
  })
  addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) => {
    tell('csp', { violatedDirective, blockedURI })
  })
  const write = console.error
  console.error = (...values) => {
    const error = values.find((value) => value instanceof Error)
    tell('console', { message: values.map(inWords).join(' '), ...placeOf(error) })
    write.apply(console, values)
  }
  watchRequests(tell)
}
