import { realpathSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import { startShell } from '../../shell'
import { folderPath } from '../../shell/application'
import type { ProtocolSession, View } from '../../shell/types'
import { LINT_ORIGIN, type LintAnswer, serveLintFile } from './html-lint-files'

const SETTLE_MS = 500
/** The agent has a time limit of its own; this one only makes sure that it gets a result. */
const HARD_TIMEOUT_MS = 15_000
const LINT_PARTITION = 'brisel-html-lint'
/** How the result names the checked folder's address. */
const SHOWN_ORIGIN = 'brisel-lint://artifact'

interface LintResult {
  readonly consoleErrors: { readonly message: string; readonly line: number }[]
  readonly failedRequests: { readonly url: string; readonly error: string }[]
  crashed: boolean
  crashDetails: { readonly reason: string; readonly exitCode: number } | null
  emptyPage: boolean
}

interface Target {
  readonly url: string
  /** What counts as the page's own: its faults are reported, other hosts' are not. */
  readonly scope: string
  /** Answers a request for one of the page's own files; null for a page that a server serves. */
  readonly file: ((url: string) => Promise<LintAnswer>) | null
}

function describeTarget(target: string): Target {
  if (/^https?:\/\//i.test(target)) {
    return { url: target, scope: `${new URL(target).origin}/`, file: null }
  }
  const root = realpathSync(dirname(target))
  return {
    url: `${LINT_ORIGIN}/${encodeURIComponent(basename(target))}`,
    scope: `${LINT_ORIGIN}/`,
    file: (url) => serveLintFile(root, url),
  }
}

/** Nothing on show: what a title or script that was never closed makes of a whole page. */
const EMPTY_PAGE_TEST = `(() => {
  const silent = ['SCRIPT', 'STYLE', 'TEMPLATE', 'LINK', 'META', 'NOSCRIPT', 'TITLE']
  const { body } = document
  return !body || ([...body.children].every((child) => silent.includes(child.tagName)) &&
    body.innerText.trim() === '')
})()`

/** Loads the target, writes what its own page complained of, and ends the process. */
export async function startHtmlLintRunner(targetText: string): Promise<void> {
  const target = describeTarget(targetText)
  const shell = await startShell({
    userData: folderPath('userData'),
    headless: true,
    windowSize: { width: 1200, height: 800 },
    files: async () => null,
    // A port that no page asks for: this browser reaches every server directly.
    apiPort: 9,
    browser: process.env.BRISEL_BROWSER,
  })
  const { main: view } = await shell.openWindow({
    title: 'HTML check',
    background: '#ffffff',
    main: { partition: shell.partition(LINT_PARTITION, { persistent: false }) },
  })
  const result: LintResult = {
    consoleErrors: [],
    failedRequests: [],
    crashed: false,
    crashDetails: null,
    emptyPage: false,
  }
  const hardTimeout = setTimeout(() => finish(result), HARD_TIMEOUT_MS)
  view.setRules({ permission: () => false, popup: () => 'deny' })
  view.onGone((details) => {
    clearTimeout(hardTimeout)
    finish({ ...result, crashed: true, crashDetails: details })
  })
  const protocol = view.protocol()
  await watchRequests(protocol, target, result)
  await watchConsole(protocol, target, result)
  await answerRequests(protocol, target)
  void check(view, target, result).finally(() => clearTimeout(hardTimeout))
}

async function check(view: View, target: Target, result: LintResult): Promise<void> {
  await view.load(target.url)
  await wait(SETTLE_MS)
  if (result.crashed) return
  result.emptyPage = await view.evaluate<boolean>(EMPTY_PAGE_TEST).catch(() => false)
  finish(result)
}

async function watchRequests(
  protocol: ProtocolSession,
  { scope }: Target,
  { failedRequests }: LintResult,
): Promise<void> {
  const urls = new Map<string, string>()
  const fail = (url: string, error: string) => {
    if (url.startsWith(scope)) failedRequests.push({ url: shown(url), error })
  }
  protocol.on('Network.requestWillBeSent', (event: Protocol.Network.RequestWillBeSentEvent) =>
    urls.set(event.requestId, event.request.url),
  )
  protocol.on(
    'Network.responseReceived',
    ({ response }: Protocol.Network.ResponseReceivedEvent) => {
      if (response.status >= 400) fail(response.url, `HTTP ${response.status}`)
    },
  )
  protocol.on('Network.loadingFailed', (event: Protocol.Network.LoadingFailedEvent) =>
    fail(urls.get(event.requestId) ?? '', event.errorText),
  )
  await protocol.send('Network.enable')
}

async function watchConsole(
  protocol: ProtocolSession,
  { scope }: Target,
  { consoleErrors }: LintResult,
): Promise<void> {
  const add = (source: string | undefined, message: string, line: number) => {
    if (source?.startsWith(scope)) consoleErrors.push({ message, line: line + 1 })
  }
  protocol.on('Runtime.consoleAPICalled', (event: Protocol.Runtime.ConsoleAPICalledEvent) => {
    if (event.type !== 'error' && event.type !== 'assert') return
    const from = event.stackTrace?.callFrames[0]
    const text = event.args.map((arg) => arg.value ?? arg.description ?? arg.type).join(' ')
    add(from?.url, text, from?.lineNumber ?? 0)
  })
  protocol.on('Runtime.exceptionThrown', (event: Protocol.Runtime.ExceptionThrownEvent) => {
    const { exception, text, url, stackTrace, lineNumber } = event.exceptionDetails
    const what = exception?.description?.split('\n')[0] ?? ''
    add(url ?? stackTrace?.callFrames[0]?.url, `${text} ${what}`.trim(), lineNumber)
  })
  protocol.on('Log.entryAdded', ({ entry }: Protocol.Log.EntryAddedEvent) => {
    if (entry.level === 'error') add(entry.url, entry.text, entry.lineNumber ?? 0)
  })
  await protocol.send('Runtime.enable')
  await protocol.send('Log.enable')
}

const LOCAL_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]']

/**
 * Serves the page's folder, and keeps a check from changing anything outside this machine. Such a
 * request succeeds with nothing: a refusal would make the page log errors that the check caused.
 */
async function answerRequests(protocol: ProtocolSession, { file, scope }: Target): Promise<void> {
  protocol.on('Fetch.requestPaused', (event: Protocol.Fetch.RequestPausedEvent) => {
    const { requestId, request } = event
    void answerRequest(request).then(
      (reply) =>
        reply === null
          ? protocol.send('Fetch.continueRequest', { requestId })
          : protocol.send('Fetch.fulfillRequest', { requestId, ...reply }),
      () => protocol.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }),
    )
  })
  const answerRequest = async ({ url, method }: Protocol.Network.Request) => {
    // The browser asks for it by itself, and no page is at fault for having none.
    if (url === `${scope}favicon.ico`) return reply({ status: 200 })
    if (file !== null && url.startsWith(scope)) return reply(await file(url))
    const isLocal = !URL.canParse(url) || LOCAL_HOSTS.includes(new URL(url).hostname)
    return isLocal || method === 'GET' ? null : reply({ status: 200, type: 'text/plain' })
  }
  await protocol.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}

const reply = ({ status, type, body }: LintAnswer) => ({
  responseCode: status,
  responseHeaders: [
    { name: 'Access-Control-Allow-Origin', value: '*' },
    { name: 'Access-Control-Allow-Headers', value: '*' },
    { name: 'Access-Control-Allow-Methods', value: '*' },
    ...(type ? [{ name: 'Content-Type', value: type }] : []),
  ],
  body: (body ?? Buffer.alloc(0)).toString('base64'),
})

const shown = (url: string) =>
  url.startsWith(`${LINT_ORIGIN}/`) ? SHOWN_ORIGIN + url.slice(LINT_ORIGIN.length) : url

let finished = false

function finish(result: LintResult): void {
  if (finished) return
  finished = true
  const block = `RESULT_JSON_START\n${JSON.stringify(result)}\nRESULT_JSON_END\n`
  process.stdout.write(block, () => process.exit(0))
}
