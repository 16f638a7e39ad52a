/**
 * A running app within a hosted page. It has an origin of its own, so the page, the app's frame and a small
 * window for the sign-in find out by messages that they belong together.
 */
import { isRecord, isText, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { messageOf } from '../../../lib/message-of'
import { onEvent } from '../../../lib/page/on-event'
import { changerOf, createStore, type Store } from '../../../lib/store'
import { createLiveAppPreview, keepLiveAppPreview, revokeLiveAppPreview } from '../../api/live-apps'
import { refusalStatus } from '../../api/core'
import { onLiveAppsClose } from './live-app-closing'

const KEEP_EVERY_MS = 15_000
const KEEP_AGAIN_MS = 3000
const LOST_AFTER_MS = 45_000
const PATIENCE_MS = 10_000
const LONGEST_MESSAGE = 200
const GRANT = /^[\da-f]{64}$/
const SIGN_IN_WINDOW = 'popup,width=600,height=720'

export interface LiveAppViewState {
  readonly phase: 'loading' | 'sign-in' | 'connected' | 'failed'
  /** What went wrong. */
  readonly message: string
  /** Of the frame. Empty until the app may be shown. */
  readonly address: string
}

export interface LiveAppView {
  readonly state: Store<LiveAppViewState>
  readonly attach: (frame: HTMLIFrameElement | null) => void
  /** Opens a window, so it has to be a press that calls it. */
  readonly signIn: () => void
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

/** A server's own words count, unless they are none that people would read. */
const readable = (message: string, fallback: string): string =>
  message !== '' && message.length <= LONGEST_MESSAGE ? message : fallback

export function createLiveAppView(origin: string, launchId: string): LiveAppView {
  const t = sharedTranslator('artifacts')
  const state = createStore<LiveAppViewState>({ phase: 'loading', message: '', address: '' })
  const set = changerOf(state)
  const nonce = crypto.randomUUID()
  const path = `${nonce}/${launchId}/${encodeURIComponent(location.origin)}`
  let frame: HTMLIFrameElement | null = null
  let signInWindow: Window | null = null
  let lease: { readonly id: string; readonly intent: string } | null = null
  let isEnded = false
  let keptAt = 0
  let keepTimer: ReturnType<typeof setTimeout> | undefined
  let patience: ReturnType<typeof setTimeout> | undefined

  function stop(message: string): void {
    if (state.get().phase === 'failed') return
    clearTimeout(keepTimer)
    clearTimeout(patience)
    signInWindow?.close()
    set({ phase: 'failed', message, address: '' })
  }
  const fail = () => stop(t('liveAppPreview.failure'))
  const wait = () => {
    clearTimeout(patience)
    patience = setTimeout(fail, PATIENCE_MS)
  }
  /** Only the app's own origin gets what lets it in. */
  const post = (
    to: Window | null | undefined,
    event: string,
    more: Readonly<Record<string, string>>,
  ) => to?.postMessage({ type: 'live-app-preview', event, nonce, launchId, ...more }, origin)

  function keepIn(delay: number): void {
    keepTimer = setTimeout(() => void keep(), delay)
  }
  async function keep(): Promise<void> {
    if (!lease || isEnded) return
    const refusal = await keepLiveAppPreview(lease.id).then(() => null, refusalStatus)
    if (isEnded || state.get().phase === 'failed') return
    if (refusal === null) {
      keptAt = Date.now()
      return keepIn(KEEP_EVERY_MS)
    }
    const isLost = [401, 403, 404].includes(refusal) || Date.now() - keptAt > LOST_AFTER_MS
    if (isLost) fail()
    else keepIn(KEEP_AGAIN_MS)
  }

  function fromSignIn(event: unknown, data: Readonly<Record<string, unknown>>): void {
    if (state.get().phase !== 'sign-in') return
    const grant = textOf(data['grant'])
    if (event === 'ready') post(signInWindow, 'intent', { token: lease?.intent ?? '' })
    else if (event === 'failed')
      stop(readable(textOf(data['message']), t('liveAppPreview.failure')))
    else if (event === 'grant' && GRANT.test(grant)) {
      post(frame?.contentWindow, 'grant', { grant })
      set({ phase: 'loading' })
      wait()
    }
  }
  function fromFrame(event: unknown): void {
    const { phase } = state.get()
    if (phase === 'connected' || phase === 'failed') return
    if (event === 'failed') return fail()
    if (event === 'storage-blocked' || event === 'cookie-blocked') {
      return stop(t('liveAppPreview.privacy'))
    }
    if (phase !== 'loading') return
    if (event === 'ready') post(frame?.contentWindow, 'intent', { token: lease?.intent ?? '' })
    if (event !== 'sign-in' && event !== 'connected') return
    clearTimeout(patience)
    set({ phase: event })
  }
  function hear({ origin: from, source, data }: MessageEvent<unknown>): void {
    if (from !== origin || !isRecord(data) || data['type'] !== 'live-app-preview') return
    if (data['nonce'] !== nonce || data['launchId'] !== launchId || source === null) return
    if (source === signInWindow) fromSignIn(data['event'], data)
    else if (source === frame?.contentWindow) fromFrame(data['event'])
  }

  async function begin(): Promise<void> {
    try {
      const { id, intent } = await createLiveAppPreview(launchId)
      if (!isText(id) || !isText(intent)) return fail()
      lease = { id, intent }
      if (isEnded) return giveBack()
      keptAt = Date.now()
      keepIn(KEEP_EVERY_MS)
      wait()
      set({ address: `${origin}/_live_app/preview/bootstrap#${path}` })
    } catch (error) {
      const said = refusalStatus(error) > 0 ? messageOf(error) : ''
      stop(readable(said, t('liveAppPreview.failure')))
    }
  }
  function giveBack(): void {
    if (!lease) return
    revokeLiveAppPreview(lease.id).catch(() =>
      console.warn('App preview close could not be confirmed; its lease will expire.'),
    )
    lease = null
  }

  return {
    state,
    attach: (element) => (frame = element),
    signIn() {
      signInWindow?.close()
      const address = `${origin}/_live_app/preview/authorize#${path}`
      signInWindow = window.open(address, '_blank', SIGN_IN_WINDOW)
      if (!signInWindow) stop(t('liveAppPreview.popupBlocked'))
    },
    begin() {
      void begin()
      return endAll([
        onEvent(window, 'message', hear),
        onLiveAppsClose(fail),
        () => {
          isEnded = true
          clearTimeout(keepTimer)
          clearTimeout(patience)
          signInWindow?.close()
          giveBack()
        },
      ])
    },
  }
}
