import type { Engine } from '../engine'
import type { ElementOptions, HostEvent, Placement, Report } from '../host-page/calls'
import { openHostPage, type HostPage } from '../host-page/open'
import { createListeners } from '../listeners'
import { createMenus } from './menus'
import { BLANK_APP_PAGE, type OwnOrigin } from '../own-origin'
import type { AppWindow, Size, StartupScript, View, WindowOptions } from '../types'
import type { ViewRegistry } from '../view/registry'
import { createView, type InnerView, type ViewHome, type ViewIdentity } from '../view/view'
import { watchClosing } from './closing'

export interface WindowHome {
  readonly engine: Engine
  readonly origin: OwnOrigin
  readonly views: ViewRegistry
}

export interface InnerWindow extends AppWindow {
  readonly embedsViews: boolean
}

const fills: Placement = { bounds: null, isParked: false }
const parked: Placement = { bounds: null, isParked: true }

/** Opens a window of the browser that holds our own page, and in it the main view. */
export async function openAppWindow(
  home: WindowHome,
  options: WindowOptions,
): Promise<InnerWindow> {
  const { engine } = home
  const page = await openHostPage(engine)
  const views = createViews(home, page)
  page.tell('dress', { title: options.title, background: options.background, ink: '#ececf1' })
  if (page.embedsViews)
    // Without it a covered or minimised window would stop drawing the views that an agent reads.
    page.session.tell('Emulation.setFocusEmulationEnabled', { enabled: true })
  const [main, frame] = await Promise.all([
    views.open(options.main.partition.name, fills, options.main.startup),
    controlFrame(engine, page, options.bounds),
  ])
  home.views.setOpener((partition) => views.open(partition, parked))
  const menus = createMenus(page, main, () => [...views.all.values()], frame)
  views.onOpened((view) => view.onReport(menus.report(view)))
  const closing = watchClosing(page.session)
  const life = followLife(engine, page, () => views.all.forEach((view) => views.forget(view)))
  const visibility = createListeners<[boolean]>()
  main.onReport((report: Report) => {
    if (report.kind === 'visible') visibility.emit(report.visible)
    else if (report.kind === 'colours')
      page.tell('dress', { title: options.title, background: report.background, ink: report.ink })
  })
  page.onEvent((event: HostEvent) => {
    if (event.kind === 'key') menus.press(event.chord)
    else if (event.kind === 'menu') menus.pick(event.id)
    else if (event.kind === 'resized') frame.keepAbove(options.min, event)
    else views.all.get(event.view)?.take(event)
  })
  return {
    main,
    embedsViews: page.embedsViews,
    get closed() {
      return life.isClosed()
    },
    addView: (view, bounds) =>
      views.open(view.partition.name, { bounds, isParked: false }, view.startup),
    async removeView(view) {
      const inner = views.all.get(view.id)
      if (!inner || inner === main) return
      views.forget(inner)
      await page.call('removeView', view.id)
    },
    reveal: () => page.tell('reveal'),
    hide: () => frame.setState('minimized'),
    show: () => frame.restore(),
    minimise: () => frame.setState('minimized'),
    restore: () => frame.restore(),
    async focus() {
      await frame.restore()
      await page.session.send('Page.bringToFront')
      await main.focus()
    },
    setBounds: (bounds) => frame.setBounds(bounds),
    async close() {
      if (!life.isClosed()) await page.session.send('Page.close')
    },
    popupMenu: (items, at) => menus.popup(items, at),
    setMenuBar: (items) => menus.setBar(items),
    onPainted: (listener) => main.onPainted(listener),
    onVisibility: visibility.add,
    onClosed: life.onClosed,
    onCloseRequest: closing.onRequest,
  }
}

/** A window ends when the person or we close it, and with the browser. */
function followLife(engine: Engine, { targetId }: HostPage, dropViews: () => void) {
  const closed = createListeners<[]>()
  let isClosed = false
  const end = () => {
    offTarget()
    offEngine()
    isClosed = true
    dropViews()
    closed.emit()
  }
  const offTarget = engine.onTargetGone((gone) => {
    if (gone === targetId) end()
  })
  const offEngine = engine.onGone(end)
  return { isClosed: () => isClosed, onClosed: closed.add }
}

/** The views of one window, each an element of its page. */
function createViews(home: WindowHome, page: HostPage) {
  const { engine, origin } = home
  const all = new Map<string, InnerView>()
  const opened = createListeners<[InnerView]>()
  const elementFor = (id: string, partition: string, src = ''): ElementOptions => ({
    id,
    partition,
    src,
    tag: home.views.tagFor(id),
  })
  const take = async (options: ViewIdentity): Promise<InnerView> => {
    const view = await createView(viewHome, options)
    all.set(view.id, view)
    home.views.add({ view, clearData: (types) => page.call('clearData', view.id, types) })
    opened.emit(view)
    return view
  }
  const viewHome: ViewHome = {
    engine,
    origin,
    page,
    async adopt(requestId, { partition, targetId: openerId }): Promise<View> {
      const id = nextViewId()
      const appears = engine.waitForTarget(
        (target) => target.type === 'webview' && !target.attached && target.openerId === openerId,
      )
      await page.call('adoptView', requestId, elementFor(id, partition), parked)
      return take({ id, partition, targetId: (await appears).targetId })
    },
  }
  return {
    all,
    onOpened: opened.add,
    async open(
      partition: string,
      placement: Placement,
      startup?: StartupScript,
    ): Promise<InnerView> {
      const id = nextViewId()
      if (!page.embedsViews && all.size > 0)
        throw new Error('This browser can’t show a page inside a window')
      const src = `${startup ? BLANK_APP_PAGE : 'about:blank'}#${id}`
      const appears = page.embedsViews ? engine.waitForTarget(({ url }) => url === src) : page
      await page.call('createView', elementFor(id, partition, src), placement)
      return take({ id, partition, startup, targetId: (await appears).targetId })
    },
    forget(view: InnerView) {
      all.delete(view.id)
      view.end()
      home.views.remove(view)
    },
  }
}

let lastViewId = 0
const nextViewId = () => `view-${(lastViewId += 1)}`

export type WindowFrame = Awaited<ReturnType<typeof controlFrame>>

/** The window itself: its place, its size and its state on the desktop. */
async function controlFrame(
  { connection: { root } }: Engine,
  { targetId }: HostPage,
  wanted: WindowOptions['bounds'],
) {
  const { windowId } = await root.send('Browser.getWindowForTarget', { targetId })
  const setBounds = async ({ x, y, width, height }: WindowOptions['bounds']) => {
    const bounds = { left: x, top: y, width, height }
    await root.send('Browser.setWindowBounds', { windowId, bounds })
  }
  await setBounds(wanted)
  const setState = async (windowState: 'normal' | 'minimized' | 'fullscreen') => {
    await root.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }
  const state = async () =>
    (await root.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  return {
    setState,
    async restore() {
      if ((await state()) === 'minimized') await setState('normal')
    },
    async toggleFullScreen() {
      await setState((await state()) === 'fullscreen' ? 'normal' : 'fullscreen')
    },
    setBounds,
    /** The browser knows no smallest size, so a window that was drawn too small grows back. */
    keepAbove(min: Size | undefined, { width, height }: Size) {
      if (!min || (width >= min.width && height >= min.height)) return
      const bounds = { width: Math.max(width, min.width), height: Math.max(height, min.height) }
      root.tell('Browser.setWindowBounds', { windowId, bounds })
    },
  }
}
