import { setTimeout as sleep } from 'node:timers/promises'
import { inScope, installBridge, secretName, type Bridge } from './bridge'
import type { Engine } from '../engine'
import { followFrames, type Frames } from './frames'
import type { HostEvent, Placement, Report } from '../host-page/calls'
import type { HostPage } from '../host-page/open'
import { createListeners } from '../listeners'
import { followLoads, type Loads } from './loads'
import { APP_HOST, type OwnOrigin } from '../own-origin'
import { keysScript, watchScript } from '../page-scripts'
import { toProtocolSession, type Session } from '../pipe'
import type { ConsoleMessage, MenuContext, Off, StartupScript, View, ViewRules } from '../types'

/** A view as the rest of the shell knows it. */
export interface InnerView extends View {
  readonly targetId: string
  /** As the engine names it. */
  readonly partition: string
  /** Whether it shows the app's own page: only that has a start-up script. */
  readonly isAppPage: boolean
  readonly session: Session
  hasFrame(frameId: string): boolean
  onPainted(listener: () => void): Off
  onReport(listener: (report: Report) => void): Off
  showMenu(context: MenuContext): void
  /** Something that the host page saw at this view. */
  take(event: HostEvent): void
  /** The view's element is gone. */
  end(): void
}

export interface ViewIdentity {
  readonly id: string
  readonly targetId: string
  readonly partition: string
  readonly startup?: StartupScript
}

export interface ViewHome {
  readonly engine: Engine
  readonly origin: OwnOrigin
  readonly page: HostPage
  /** Opens a view for a pop-up that waits in the host page. */
  adopt(requestId: number, opener: InnerView): Promise<View>
}

const captureMs = 5_000
const captureAgainMs = 200
/** In this world the app's own readers run: apart from the page, and from our scripts. */
const READER_WORLD = 'brisel-reader'
const consoleLevels = ['debug', 'info', 'warning', 'error'] as const

/** Takes over a view whose element exists and shows a blank page, so that nothing has run unseen. */
export async function createView(
  home: ViewHome,
  { id, targetId, partition, startup }: ViewIdentity,
): Promise<InnerView> {
  const { connection } = home.engine
  const session = await connection.attach(targetId)
  const binding = secretName()
  const mark = secretName()
  const reports = createListeners<[Report]>()
  const consoleMessages = createListeners<[ConsoleMessage]>()
  const responsive = createListeners<[boolean]>()
  const gone = createListeners<[{ readonly reason: string; readonly exitCode: number }]>()
  const adopted = createListeners<[View]>()
  const watching = { binding, mark, isAppPage: startup !== undefined }
  const script = inScope([keysScript, watchScript], `watchFrame(${JSON.stringify(watching)})`)
  const offer = startup && home.origin.offerValues(startup.values)

  const bridgeOf = async (): Promise<Bridge | null> => {
    if (!startup || !offer) return null
    const asker = () => ({ view, frameId: frames.mainFrameId, isMain: true, url: view.url })
    return installBridge({
      session,
      startup,
      binding,
      values: offer,
      asker,
      onReport: reports.emit,
    })
  }
  const [bridge, frames, loads] = await Promise.all([
    bridgeOf(),
    followFrames(connection, session, script),
    followLoads(session),
    // The app's page hears of focus and visibility as they are; others must go on while out of sight.
    startup ? null : session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
  ])
  let rules: ViewRules = {}
  let rulesSet: Promise<unknown> = Promise.resolve()
  let isGone = false
  const offCrash = home.engine.onTargetCrashed((crash) => {
    if (crash.targetId !== targetId) return
    isGone = true
    loads.interrupt()
    gone.emit({ reason: crash.status, exitCode: crash.errorCode })
  })
  const move = async (how: 'back' | 'forward' | 'reload' | 'stop') => {
    if (how !== 'stop') frames.expectOwnLoad()
    await home.page.call('moveView', id, how)
  }
  const place = (placement: Placement) => home.page.tell('placeView', id, placement)

  const view: InnerView = {
    id,
    targetId,
    partition,
    isAppPage: startup !== undefined,
    session,
    get url() {
      return loads.url()
    },
    get gone() {
      return isGone
    },
    async load(url) {
      await rulesSet
      frames.expectOwnLoad()
      isGone = false
      return loads.load(url)
    },
    async reload({ ignoreCache = false } = {}) {
      if (ignoreCache) {
        await session.send('Network.setCacheDisabled', { cacheDisabled: true })
        const off = loads.onLoaded(() => {
          off()
          session.tell('Network.setCacheDisabled', { cacheDisabled: false })
        })
      }
      await move('reload')
    },
    back: () => move('back'),
    forward: () => move('forward'),
    stop: () => move('stop'),
    focus: () => home.page.call('focusView', id),
    place: (bounds) => place({ bounds, isParked: false }),
    park: () => place({ bounds: null, isParked: true }),
    evaluate: (source, world = 'page') => evaluate(session, frames, source, world),
    protocol: () => toProtocolSession(connection, () => connection.attach(targetId)),
    capture: ({ jpeg, timeoutMs = captureMs } = {}) => capture(session, jpeg, timeoutMs),
    async openDevTools() {
      await connection.root.send('Target.openDevTools', { targetId })
    },
    handle(channel, handler) {
      if (!bridge) throw new Error('A view without a start-up script has no channels')
      return bridge.handle(channel, handler)
    },
    push: (channel, ...args) => bridge?.push(channel, args),
    setRules(next) {
      rules = next
      rulesSet = Promise.all([
        frames.setRules(next),
        startup ? grantNotifications(connection.root, next) : null,
      ]).catch(() => undefined)
    },
    onLoaded: loads.onLoaded,
    onFailed: loads.onFailed,
    onNavigated: loads.onNavigated,
    onPainted: loads.onPainted,
    onConsole: consoleMessages.add,
    onGone: gone.add,
    onResponsive: responsive.add,
    onAdopted: adopted.add,
    onFrame: frames.onFrame,
    onReport: reports.add,
    hasFrame: (frameId) => frames.has(frameId),
    showMenu: (context) => rules.contextMenu?.(context),
    take(event) {
      if (event.kind === 'failed') loads.fail(event)
      else if (event.kind === 'responsive') responsive.emit(event.responsive)
      else if (event.kind === 'console') {
        const { level, message: text, source, line } = event
        if (text.startsWith(mark)) reports.emit(JSON.parse(text.slice(mark.length)) as Report)
        else consoleMessages.emit({ level: consoleLevels[level + 1] ?? 'info', text, source, line })
      } else if (event.kind === 'popup' && rules.popup?.(event.url) === 'adopt')
        void home.adopt(event.requestId, view).then(adopted.emit, () => undefined)
      else if ('requestId' in event)
        void decide(event, rules, loads).then(({ accept, text }) =>
          home.page.tell('answer', event.requestId, accept, text),
        )
    },
    end() {
      isGone = true
      offer?.stop()
      offCrash()
      loads.interrupt()
    },
  }
  return view
}

type Question = Extract<HostEvent, { readonly requestId: number }>

/**
 * Browsers let a page copy at a click without asking. A download is judged by who saves it, once its
 * name is known.
 */
const unasked: readonly string[] = ['clipboardSanitizedWrite', 'download']

/** What the rules answer to the page's wish. Without a rule, a page gets nothing. */
async function decide(
  event: Question,
  rules: ViewRules,
  loads: Loads,
): Promise<{ readonly accept: boolean; readonly text?: string }> {
  if (event.kind === 'popup') return { accept: false }
  if (event.kind === 'permission') {
    if (unasked.includes(event.name)) return { accept: true }
    const origin = originOf(event.url)
    const isMainFrame = origin === originOf(loads.url())
    return { accept: rules.permission?.(event.name, { origin, isMainFrame }) ?? false }
  }
  const kind = (['alert', 'confirm', 'prompt', 'beforeunload'] as const).find(
    (known) => known === event.type,
  )
  if (!rules.dialog || !kind) return { accept: event.type === 'alert' }
  const { message, defaultText } = event
  return rules.dialog({ kind, message, defaultText }).catch(() => ({ accept: false }))
}

/** The browser never asks about these in a view, so the app's page gets its answer beforehand. */
async function grantNotifications(root: Session, rules: ViewRules): Promise<void> {
  const origin = `http://${APP_HOST}`
  const isAllowed = rules.permission?.('notifications', { origin, isMainFrame: true }) ?? false
  await root.send('Browser.setPermission', {
    origin,
    permission: { name: 'notifications' },
    setting: isAllowed ? 'granted' : 'denied',
  })
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : 'null')

async function evaluate<T>(
  session: Session,
  frames: Frames,
  expression: string,
  world: 'page' | 'isolated',
): Promise<T> {
  const place =
    world === 'page'
      ? {}
      : await session
          .send('Page.createIsolatedWorld', {
            frameId: frames.mainFrameId,
            worldName: READER_WORLD,
          })
          .then(({ executionContextId }) => ({ contextId: executionContextId }))
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    ...place,
  })
  if (exceptionDetails)
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value as T
}

/**
 * A window that is minimised draws nothing until it is asked twice, so the question is repeated. A page
 * that hangs never answers, hence the limit.
 */
async function capture(
  session: Session,
  jpeg: number | undefined,
  timeoutMs: number,
): Promise<Buffer> {
  const ask = () =>
    session.send(
      'Page.captureScreenshot',
      jpeg === undefined ? { format: 'png' } : { format: 'jpeg', quality: jpeg },
    )
  const asked = [ask()]
  for (const until = Date.now() + timeoutMs; Date.now() < until; asked.push(ask())) {
    const shot = await Promise.race([...asked, sleep(captureAgainMs, null)])
    if (shot) return Buffer.from(shot.data, 'base64')
  }
  for (const late of asked) late.catch(() => undefined)
  throw new Error(`The page was not drawn within ${timeoutMs} ms`)
}
