import { setTimeout as sleep } from 'node:timers/promises'
import { createListeners } from '../listeners'
import type { Session } from '../browser/pipe'
import type { LoadFailure, LoadResult, Off } from '../types'

/** What the main frame of a view loads, and how that ends. */
export interface Loads {
  url(): string
  load(url: string): Promise<LoadResult>
  /** The host page tells failures, as it alone knows their numbers. */
  fail(failure: {
    readonly code: number
    readonly reason: string
    readonly url: string
    readonly isMainFrame: boolean
  }): void
  /** Whoever leaves a page waits for its scripts. One that never ends is ended: later the browser can't. */
  readonly freeToLeave: () => Promise<void>
  /** Nothing that loads now will finish. */
  interrupt(): void
  readonly onLoaded: (listener: (url: string) => void) => Off
  readonly onFailed: (listener: (failure: LoadFailure) => void) => Off
  readonly onNavigated: (
    listener: (to: { readonly url: string; readonly sameDocument: boolean }) => void,
  ) => Off
  readonly onPainted: (listener: () => void) => Off
}

const ABORTED = -3
/** For a failure that the browser gives no number. */
const FAILED = -2
/** A page about a failure takes a new process, and that its time on a busy machine. */
const errorPageMs = 10_000
const BUSY_MS = 2_000

export async function followLoads(session: Session, mainFrameId: string): Promise<Loads> {
  const loaded = createListeners<[string]>()
  const failed = createListeners<[LoadFailure]>()
  const navigated = createListeners<[{ readonly url: string; readonly sameDocument: boolean }]>()
  const painted = createListeners<[]>()
  /** Something that may end the wait for a document. */
  const settled = createListeners<[isInterrupted: boolean]>()
  let url = ''
  let document = { id: '', isError: false, isLoaded: false, isCutOff: false }
  let replacedId = ''
  let isFirst = true

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId !== undefined) return
    const isError = frame.unreachableUrl !== undefined
    url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
    replacedId = document.id
    document = { id: frame.loaderId, isError, isLoaded: false, isCutOff: false }
    navigated.emit({ url, sameDocument: false })
    settled.emit(false)
  })
  session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
    if (loaderId !== document.id || document.isError) return
    if (name === 'firstPaint') painted.emit()
    if (name !== 'load') return
    document = { ...document, isLoaded: true, isCutOff: false }
    loaded.emit(url)
    settled.emit(false)
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    // A page whose connection broke off has no such event.
    if (frameId !== mainFrameId || document.isLoaded || document.isError) return
    document = { ...document, isCutOff: true }
    settled.emit(false)
  })
  session.on('Page.navigatedWithinDocument', (to) => {
    if (to.frameId !== mainFrameId) return
    url = to.url
    navigated.emit({ url, sameDocument: true })
  })
  const [{ frameTree }] = await Promise.all([
    session.send('Page.getFrameTree'),
    session.send('Page.enable'),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
  ])
  url ||= frameTree.frame.url

  const failure = (of: string, text: string, code: number): LoadResult => ({
    ok: false,
    code,
    text,
    url: of,
    isMainFrame: true,
  })
  /** Answers once the document has loaded, or another took its place. */
  const untilLoaded = (loaderId: string, of: string) =>
    new Promise<LoadResult>((resolve) => {
      const look = (isInterrupted: boolean) => {
        const isHere = document.id === loaderId
        if (isHere && document.isLoaded) resolve({ ok: true })
        else if (isHere && document.isCutOff) resolve({ ok: true, isCutOff: true })
        else if (replacedId === loaderId || isInterrupted)
          resolve(failure(of, 'ERR_ABORTED', ABORTED))
        else return
        off()
      }
      const off = settled.add(look)
      look(false)
    })

  return {
    url: () => url,
    freeToLeave: async () => (isFirst ? undefined : endBusyScript(session)),
    async load(wanted) {
      const errorPage = nextErrorPage(failed.add)
      try {
        const { errorText, loaderId } = await session.send('Page.navigate', { url: wanted })
        if (errorText !== undefined) {
          const text = errorText.replace('net::', '')
          return failure(wanted, text, text === 'ERR_ABORTED' ? ABORTED : await errorPage.code())
        }
        isFirst = false
        return loaderId ? await untilLoaded(loaderId, wanted) : { ok: true }
      } catch (error) {
        return failure(wanted, error instanceof Error ? error.message : String(error), FAILED)
      } finally {
        errorPage.stop()
      }
    },
    fail: ({ code, reason, url: of, isMainFrame }) =>
      failed.emit({ code, text: reason, url: of, isMainFrame }),
    interrupt: () => settled.emit(true),
    onLoaded: loaded.add,
    onFailed: failed.add,
    onNavigated: navigated.add,
    onPainted: painted.add,
  }
}

async function endBusyScript(session: Session): Promise<void> {
  const answered = session.send('Runtime.evaluate', { expression: '0' }).then(
    () => true,
    () => true,
  )
  const isFree = await Promise.race([answered, sleep(BUSY_MS, false, { ref: false })])
  if (!isFree) session.tell('Runtime.terminateExecution')
}

/** Only the event of the browser's own page about a failure gives its number. Aborted loads have none. */
function nextErrorPage(failed: Loads['onFailed']) {
  let stop: Off = () => undefined
  const shown = new Promise<number>((resolve) => {
    stop = failed(({ isMainFrame, code }) => {
      if (isMainFrame && code !== ABORTED) resolve(code)
    })
  })
  return { code: () => Promise.race([shown, sleep(errorPageMs, FAILED, { ref: false })]), stop }
}
