/** What goes wrong in a page that the agent made, as the page itself reports it. */
import { type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'

type ProblemType = 'error' | 'rejection' | 'console' | 'http' | 'resource' | 'csp'

export interface PageProblem {
  readonly type: ProblemType
  readonly message: string
  readonly file: string
  /** 0 where it is not known. */
  readonly line: number
  /** Of what did not load. */
  readonly url: string
}

const MOST_PROBLEMS = 20
const MOST_OF_A_NOISY_TYPE = 5
const LONGEST_MESSAGE = 300
const REJECTION = 'Unhandled promise rejection'

/** Null for messages about other things, and for those that say nothing. */
function readPageProblem(message: JsonRecord): PageProblem | null {
  const text = (name: string) => textOf(message[name]).slice(0, 10_000)
  const said = text('message')
  const trimmed = said.trim()
  const place = { file: text('file'), line: Number(message['line']) || 0, url: '' }
  const problem = (type: ProblemType, words: string, more: object = place): PageProblem | null =>
    words
      ? { type, message: words.slice(0, LONGEST_MESSAGE), file: '', line: 0, url: '', ...more }
      : null
  switch (message['type']) {
    case 'error':
      return problem('error', said)
    case 'rejection':
      return problem(
        'rejection',
        trimmed === '' || trimmed.startsWith(REJECTION) ? trimmed : `${REJECTION}: ${trimmed}`,
      )
    case 'console':
      return problem('console', trimmed)
    case 'http': {
      const url = text('url').trim()
      const status = Number(message['status']) || 0
      const body = text('body').trim().slice(0, LONGEST_MESSAGE)
      const request = `${(text('method') || 'GET').toUpperCase()} ${url} → ${status}`
      const written = url && status ? `${request}${body && `: ${body}`}` : ''
      return problem('http', trimmed || written, { url })
    }
    case 'resource': {
      const url = text('url').trim()
      const tag = text('tagName').toLowerCase() || 'resource'
      return problem('resource', url && `Failed to load ${tag} ${url}`, { url })
    }
    case 'csp': {
      const directive = text('violatedDirective').trim()
      const url = text('blockedURI').trim()
      const about = `${directive && ` (${directive})`}${url && `: ${url}`}`
      return problem('csp', about && `Blocked by the page security policy${about}`, { url })
    }
    default:
      return null
  }
}

const isSame = (one: PageProblem, other: PageProblem): boolean =>
  one.message === other.message && one.file === other.file && one.line === other.line

const addressOf = ({ url }: PageProblem): string => url.split('#', 1)[0] ?? ''

/** The list with one more, or the same list where the problem says nothing new. */
function addPageProblem(
  problems: readonly PageProblem[],
  problem: PageProblem,
): readonly PageProblem[] {
  // What the page's policy blocks also fails to load: one fault, of which the policy says more.
  const twin = { resource: 'csp', csp: 'resource' }[problem.type as string]
  const address = addressOf(problem)
  const at = twin
    ? problems.findIndex((one) => one.type === twin && address !== '' && addressOf(one) === address)
    : -1
  if (at !== -1) return problem.type === 'csp' ? problems.with(at, problem) : problems
  const isNoisy = problem.type === 'console' || problem.type === 'http'
  const ofType = problems.filter(({ type }) => type === problem.type).length
  const isFull = problems.length >= MOST_PROBLEMS || (isNoisy && ofType >= MOST_OF_A_NOISY_TYPE)
  return isFull || problems.some((one) => isSame(one, problem)) ? problems : [...problems, problem]
}

const NONE: readonly PageProblem[] = []

/** What is known to go wrong in a page after one more message of it. */
export function problemsAfter(
  problems: readonly PageProblem[],
  message: JsonRecord,
): readonly PageProblem[] {
  if (message['type'] === 'document-start') return problems.length > 0 ? NONE : problems
  const problem = readPageProblem(message)
  return problem ? addPageProblem(problems, problem) : problems
}

/** Where it happened, as short as people say it. Empty where nothing helps. */
export function problemPlace({ file, line }: Pick<PageProblem, 'file' | 'line'>): string {
  if (/^(?:about|data|blob):/i.test(file)) {
    return line ? sharedTranslator('artifacts')('previewErrors.line', { line }) : ''
  }
  const name =
    file
      .replace(/[?#].*$/s, '')
      .split('/')
      .findLast(Boolean) ?? file
  return name && line ? `${name}:${line}` : name
}

const KINDS: Partial<Record<ProblemType, PlainTextKey<'artifacts'>>> = {
  rejection: 'previewErrors.kind.rejection',
  console: 'previewErrors.kind.console',
  http: 'previewErrors.kind.http',
}

export function problemKind({ type }: PageProblem): string {
  const key = KINDS[type]
  return key ? sharedTranslator('artifacts')(key) : ''
}
