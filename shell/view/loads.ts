import { setTimeout as sleep } from 'node:timers/promises'
import { createListeners } from '../listeners'
import type { Session } from '../pipe'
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
  /** Nothing that loads now will finish. */
  interrupt(): void
  readonly onLoaded: (listener: (url: string) => void) => Off
  readonly onFailed: (listener: (failure: LoadFailure) => void) => Off
  readonly onNavigated: (
    listener: (to: { readonly url: string; readonly sameDocument: boolean }) => void,
  ) => Off
  readonly onPainted: (listener: () => void) => Off
}

/** How long the number of a failure may arrive after the failure. */
const numberMs = 500

export async function followLoads(session: Session): Promise<Loads> {
  const loaded = createListeners<[string]>()
  const failed = createListeners<[LoadFailure]>()
  const navigated = createListeners<[{ readonly url: string; readonly sameDocument: boolean }]>()
  const painted = createListeners<[]>()
  /** Something that may end the wait for a document. */
  const settled = createListeners<[isInterrupted: boolean]>()
  const { frameTree } = await session.send('Page.getFrameTree')
  let { url } = frameTree.frame
  let document = { id: '', isError: false, isLoaded: false }
  let replacedId = ''
  let isFirst = true

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId !== undefined) return
    const isError = frame.unreachableUrl !== undefined
    url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
    replacedId = document.id
    document = { id: frame.loaderId, isError, isLoaded: false }
    navigated.emit({ url, sameDocument: false })
    settled.emit(false)
  })
  session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
    if (loaderId !== document.id || document.isError) return
    if (name === 'firstPaint') painted.emit()
    if (name !== 'load') return
    document = { ...document, isLoaded: true }
    loaded.emit(url)
    settled.emit(false)
  })
  session.on('Page.navigatedWithinDocument', (to) => {
    if (to.frameId !== frameTree.frame.id) return
    url = to.url
    navigated.emit({ url, sameDocument: true })
  })
  await session.send('Page.enable')
  await session.send('Page.setLifecycleEventsEnabled', { enabled: true })

  const aborted = (of: string): LoadResult => ({
    ok: false,
    code: -3,
    text: 'ERR_ABORTED',
    url: of,
    isMainFrame: true,
  })
  /** Answers once the document has loaded, or another took its place. */
  const untilLoaded = (loaderId: string, of: string) =>
    new Promise<LoadResult>((resolve) => {
      const look = (isInterrupted: boolean) => {
        if (document.id === loaderId && document.isLoaded) resolve({ ok: true })
        else if (replacedId === loaderId || isInterrupted) resolve(aborted(of))
        else return
        off()
      }
      const off = settled.add(look)
      look(false)
    })

  return {
    url: () => url,
    async load(wanted) {
      const number = nextFailure(failed)
      const answer = await session
        .send('Page.navigate', { url: wanted })
        .catch((error: Error) => ({ errorText: error.message, loaderId: undefined }))
      if (answer.errorText) {
        const failure = await Promise.race([number.promise, sleep(numberMs, null)])
        number.stop()
        const text = answer.errorText.replace('net::', '')
        const code = text === 'ERR_ABORTED' ? -3 : -2
        return { ...(failure ?? { code, text, url: wanted, isMainFrame: true }), ok: false }
      }
      number.stop()
      if (isFirst) {
        // The blank page that a view begins with is none that a person would go back to.
        isFirst = false
        session.tell('Page.resetNavigationHistory')
      }
      return answer.loaderId ? untilLoaded(answer.loaderId, wanted) : { ok: true }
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

function nextFailure(failed: { add(listener: (failure: LoadFailure) => void): Off }) {
  let stop: Off = () => undefined
  const promise = new Promise<LoadFailure>((resolve) => {
    stop = failed.add((failure) => {
      if (failure.isMainFrame) resolve(failure)
    })
  })
  return { promise, stop }
}
