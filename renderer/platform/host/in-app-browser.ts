import type { VekkotronBrowser } from '../../../shared/vekkotron'
import { bridge, isDesktop, listen, nothing } from './bridge'

const done = async (): Promise<void> => undefined

/** A pane that shows nothing, for a page without an embedded browser. */
const NO_PANE = {
  ready: done,
  show: async () => ({ exists: false, drawn: false }),
  hide: done,
  setBounds: async () => ({ drawn: false }),
  open: done,
  back: done,
  forward: done,
  reload: done,
  activateTab: done,
  takeOver: done,
  handBack: done,
  focusPage: done,
  answerLogin: done,
  answerDialog: done,
  answerDownload: done,
  clearData: async () => ({ ok: false }),
  onState: () => nothing,
}

type Pane = {
  readonly [Name in keyof VekkotronBrowser]: VekkotronBrowser[Name] | (typeof NO_PANE)[Name]
}

const pane = bridge.browser

export const supportsInAppBrowser =
  isDesktop && bridge.supportsInAppBrowser === true && typeof pane === 'object' && pane !== null

export const inAppBrowser: Pane = (supportsInAppBrowser && pane) || NO_PANE

const onRegistered = listen('onBrowserRegistered')

export const onInAppBrowserRegistered = (listener: () => void): (() => void) =>
  supportsInAppBrowser ? onRegistered(listener) : nothing
