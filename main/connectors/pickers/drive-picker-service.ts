/*
 * Serves one page on a loopback port, opens it in the person's browser and waits for that page to
 * post what was chosen. An attempt holds the secret state, the flag that the page was served and
 * the promise of the files, and the server hands its requests to that attempt. A final report, a
 * timeout, a cancel or a browser that doesn't open settles the promise, and whichever is first
 * decides the result. One module variable holds the cancel of the newest attempt, so starting
 * another ends the one before.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { escapeHtml } from '../../../shared/text/escape-html'
import type { PickedFile, Refusal } from '../../../shared/ipc-records'
import {
  asText,
  isRecord,
  isText,
  type JsonRecord,
  parseRecord,
  textOrNull,
} from '../../../shared/json'
import { roomPage } from '../../../shared/web-page/room-page'
import { openExternal } from '../../../shell/os/open'
import { currentLanguage, texts } from '../../system/language'
import { messageOf } from '../../../node/fetch-error'
import { isSameSecret } from '../../../node/same-secret'
import { listenOnLoopback, type LoopbackServer } from '../oauth/loopback'
import { providerAddress } from '../oauth/provider-addresses'
import pickerScript from './drive-picker-page.js?raw'

/**
 * Lets a person choose files in Google's own widget. It runs in their browser, where they are signed
 * in, on a page that is served once: it holds a token.
 */
const PICKER_TIMEOUT_MS = 300_000
/** The browser still draws how it ended. */
const FAREWELL_MS = 300
/**
 * Anchored at both ends, so one wrong character refuses the whole id: 'a"b' and '../b' both fail.
 */
const DRIVE_FILE_ID_RE = /^[A-Za-z0-9_-]+$/

export interface PickerPage {
  readonly accessToken: string
  readonly apiKey: string
  readonly appId: string
  readonly accountEmail: string
  readonly fileIds: readonly string[]
}
/**
 * An empty list with ok true means that nothing was chosen. A cancel that the page itself reports
 * ends this way too, while cancelCurrentDrivePicker gives a refusal.
 */
export type PickerResult = { readonly ok: true; readonly files: readonly PickedFile[] } | Refusal

let cancelActive: (() => void) | null = null

export function cancelCurrentDrivePicker(): void {
  cancelActive?.()
  cancelActive = null
}

/** They end up inside a script. */
export const isValidDriveFileIds = (ids: unknown): ids is readonly string[] | undefined =>
  ids === undefined ||
  (Array.isArray(ids) && ids.every((id) => isText(id) && DRIVE_FILE_ID_RE.test(id)))

export async function openDrivePickerFlow(
  page: PickerPage,
  { openBrowser = openExternal, timeoutMs = PICKER_TIMEOUT_MS } = {},
): Promise<PickerResult> {
  // Has to come before this attempt stores its own cancel, or it would end itself. The earlier
  // call returns 'Picker cancelled.'
  cancelCurrentDrivePicker()
  const attempt = createAttempt(page)
  const cancel = () => attempt.end(new Error('Picker cancelled.'))
  cancelActive = cancel
  let server: LoopbackServer | null = null
  let timer: NodeJS.Timeout | undefined
  try {
    // Port 0 lets the system choose a free port, so the address can be built only once the server
    // listens.
    server = await listenOnLoopback(0, attempt.answer).catch((error: unknown) => {
      throw new Error(`Could not bind a loopback port: ${messageOf(error)}`)
    })
    // The words 'timed out' are matched in buildPickerFailureReason; a new wording without them
    // would lose the advice about the account.
    timer = setTimeout(() => {
      attempt.end(new Error('Picker timed out — no selection received within 5 minutes.'))
    }, timeoutMs)
    // Nobody could do anything with the address by hand.
    openBrowser(`http://127.0.0.1:${server.port}/?state=${attempt.state}`).catch((error: unknown) =>
      attempt.end(new Error(`Could not open a browser for the Drive picker: ${messageOf(error)}`)),
    )
    // The browser call isn't awaited, so a report may arrive while it is still pending.
    return { ok: true, files: await attempt.files }
  } catch (error) {
    const reason = messageOf(error) || 'Drive picker failed.'
    const isSuspected = attempt.isAccountSuspected()
    return { ok: false, reason: buildPickerFailureReason(reason, isSuspected, page.accountEmail) }
  } finally {
    clearTimeout(timer)
    // Runs after a failure too. The result doesn't wait for it, and the server is still null if
    // listening failed.
    setTimeout(() => server?.close(), FAREWELL_MS)
    // A newer attempt may have stored its own cancel by now. Clearing that one would leave it out
    // of reach of cancelCurrentDrivePicker.
    if (cancelActive === cancel) cancelActive = null
  }
}

/**
 * Needs both signs: a suspected account followed by a cancel keeps its plain reason.
 */
export const buildPickerFailureReason = (
  reason: string,
  isAccountSuspected: boolean,
  accountEmail: string,
): string =>
  isAccountSuspected && /timed out/i.test(reason)
    ? `${reason} This is usually caused by ${accountEmail} not being the active Google account in this browser — switch to that account, close the tab, and try again.`
    : reason

// --- The page and its reports ----------------------------------------------------------------

function createAttempt(page: PickerPage) {
  const state = randomBytes(16).toString('base64url')
  let isServed = false
  let isSuspected = false
  // The promise below runs its function at once, so this placeholder is replaced before anyone can
  // call it.
  let end: (outcome: readonly PickedFile[] | Error) => void = () => {}
  const files = new Promise<readonly PickedFile[]>((resolve, reject) => {
    // A promise settles once, so a late timeout or a second report changes nothing.
    end = (outcome) => (outcome instanceof Error ? reject(outcome) : resolve(outcome))
  })
  // A cancel can come before anybody waits.
  files.catch(() => {})

  async function respond(
    { pathname, searchParams }: URL,
    response: ServerResponse,
    request: IncomingMessage,
  ): Promise<void> {
    if (request.method === 'GET' && pathname === '/') {
      // The address stays in the browser's history, and the page holds a token.
      if (isServed || !isSameSecret(searchParams.get('state') ?? '', state)) {
        return say(response, 403, 'Invalid state.')
      }
      // Set after the check, so a wrong guess doesn't use up the one serving, and before the
      // reply, so a second visit with the right state gets 403.
      isServed = true
      response.writeHead(200, { 'Content-Type': 'text/html', 'Cache-Control': 'no-store' })
      response.end(pickerPage(page, state))
    } else if (request.method === 'POST' && pathname === '/result') {
      // A body that breaks off is read as empty text. If it threw, the catch in answer would end
      // the whole attempt.
      const report = parseRecord(await text(request).catch(() => ''))
      if (!report) return say(response, 400, 'Bad request.')
      // Any page and any program here can post to this port.
      if (!isSameSecret(String(report['state']), state)) return say(response, 403, 'Invalid state.')
      response.writeHead(200, { 'Content-Type': 'application/json' }).end('{"ok":true}')
      // This signal is just remembered and the wait goes on, because the person may still switch
      // accounts and choose. Any other report with the right state ends the attempt.
      if (report['signal'] === 'suspected-account-mismatch') isSuspected = true
      else end(outcomeOf(report))
    } else say(response, 404, 'Not found.')
  }

  return {
    state,
    files,
    end,
    isAccountSuspected: () => isSuspected,
    answer: (address: URL, response: ServerResponse, request: IncomingMessage) => {
      respond(address, response, request).catch((error: unknown) => {
        say(response, 500, 'Internal error')
        end(error instanceof Error ? error : new Error(String(error)))
      })
    },
  }
}

function say(response: ServerResponse, status: number, words: string): void {
  // A failure can come after the head was sent, and writing it twice would throw.
  if (!response.headersSent) response.writeHead(status, { 'Content-Type': 'text/plain' })
  response.end(words)
}

/**
 * An error text wins over a cancel, and a cancel over files. A report without a list counts as
 * nothing chosen.
 */
function outcomeOf({ error, cancelled, files }: JsonRecord): readonly PickedFile[] | Error {
  if (isText(error)) return new Error(error)
  if (cancelled === true || !Array.isArray(files)) return []
  return files.filter(isRecord).flatMap(readFile)
}

/**
 * Gives a list of one or none, so that flatMap drops a bad entry and keeps the rest. The record is
 * built anew from known fields: whatever else the page sent goes no further.
 */
function readFile({
  id,
  name,
  mimeType,
  iconUrl,
  url,
  resourceKey,
}: JsonRecord): readonly PickedFile[] {
  if (!isText(id) || !DRIVE_FILE_ID_RE.test(id)) return []
  return [
    {
      id,
      name: asText(name),
      mimeType: asText(mimeType),
      iconUrl: asText(iconUrl),
      url: asText(url),
      resourceKey: textOrNull(resourceKey),
    },
  ]
}

function pickerPage(page: PickerPage, state: string): string {
  // No value can end the script that it stands in.
  const say = texts()
  // JSON leaves '<' as it is, so a token with '</script>' would close the element early. Written
  // as an escape, it is still the same character once the script reads it.
  const values = JSON.stringify({ ...page, state }).replaceAll('<', String.raw`\u003c`)
  return roomPage({
    language: currentLanguage(),
    title: say('drive.title'),
    heading: say('drive.opening'),
    body: `<p>${escapeHtml(say('drive.text', { account: page.accountEmail }))}</p>
<script src="${providerAddress('googleScripts')}/js/api.js"></script>
<script>const picker = ${values}</script><script>${pickerScript}</script>`,
  })
}
