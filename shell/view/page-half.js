// The half of the bridge in the page's own world. The page's scripts run beside it and may replace
// any built-in, so it takes what it needs before they start, and leaves no object of its own in
// reach: strict functions stay out of stack traces, and the wire hangs in a detached shadow tree,
// which keeps it out of `window.event`.

/** @import { Json, PageBridge } from '../types' */

/**
 * @param {{ readonly handover: string, readonly platform: string }} settings
 * @param {(bridge: PageBridge) => void} start
 */
export function startPageHalf({ handover, platform }, start) {
  if (window !== window.top) return
  const { stringify, parse } = JSON
  const { apply } = Reflect
  const { create } = Object
  const { Promise, Error, CustomEvent } = window
  const reportError = window.reportError.bind(window)
  const wire = document.createElement('i')
  const dispatch = wire.dispatchEvent.bind(wire)
  const { get: getDetail } = /** @type {{ get: () => string }} */ (
    Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')
  )

  /** Without a prototype, or a getter of the page's on it could rewrite what is sent. */
  /** @param {string} text */
  const send = (text) => {
    /** @type {CustomEventInit<string>} */
    const init = create(null)
    init.detail = text
    dispatch(new CustomEvent('out', init))
  }
  /** @typedef {{ resolve(value: unknown): void, reject(error: Error): void }} Call */
  /** @type {Record<number, Call | undefined>} */
  const calls = create(null)
  let lastCall = 0
  const subscriptions = createSubscriptions(reportError)
  const files = rememberPaths()
  /** Whether the hidden half answered: it leaves alone what is not the app's page. */
  let isOwnPage = false
  /** @type {Json} */
  let values = null

  /** @param {any} message */
  const take = (message) => {
    if (message.kind === 'values') {
      isOwnPage = true
      values = message.values
    } else if (message.kind === 'paths') files.expect(message.paths)
    else if (message.kind === 'answer') {
      const call = calls[message.id]
      delete calls[message.id]
      if (message.ok) call?.resolve(message.value)
      else call?.reject(new Error(message.error))
    } else subscriptions.emit(message.channel, message.args)
  }
  wire.addEventListener('in', (event) => take(parse(apply(getDetail, event, []))))
  const holder = document.createElement('div')
  holder.attachShadow({ mode: 'open' }).append(wire)
  document.dispatchEvent(new MouseEvent(handover, { relatedTarget: holder }))

  if (!isOwnPage) return

  // The page's wish for a window is handed on and no window opens, so the page must get none to steer.
  const open = window.open.bind(window)
  window.open = (url, target, features) =>
    open(url, target, features ? `${features},noopener` : 'noopener')

  start({
    values,
    platform,
    request: (channel, ...args) =>
      new Promise((resolve, reject) => {
        // Put together as text, so that a `toJSON` of the page's sees and changes its arguments alone.
        const name = stringify(channel)
        const list = stringify(args) ?? '[]'
        lastCall += 1
        calls[lastCall] = { resolve, reject }
        send(`{"kind":"request","id":${lastCall},"channel":${name},"args":${list}}`)
      }),
    subscribe: (channel, listener) => subscriptions.add(channel, listener),
    pathForFile: files.pathOf,
  })
}

/**
 * Records in a chain, as the page may have changed how lists and sets are walked.
 * @param {(error: unknown) => void} reportError
 */
function createSubscriptions(reportError) {
  const { apply } = Reflect
  /** @typedef {{ readonly listener: Function, next: Entry | null }} Entry */
  /** @type {Record<string, { next: Entry | null } | undefined>} */
  const chains = Object.create(null)
  return {
    /** @param {string} channel @param {(...args: any[]) => void} listener */
    add(channel, listener) {
      const chain = (chains[channel] ??= { next: null })
      /** @type {Entry} */
      const entry = { listener, next: null }
      let last = chain
      while (last.next) last = last.next
      last.next = entry
      return () => {
        let before = chain
        while (before.next && before.next !== entry) before = before.next
        if (before.next === entry) before.next = entry.next
      }
    },
    /** @param {string} channel @param {readonly unknown[]} args */
    emit(channel, args) {
      for (let entry = chains[channel]?.next; entry; entry = entry.next) {
        try {
          apply(entry.listener, undefined, args)
        } catch (error) {
          reportError(error)
        }
      }
    },
  }
}

/** Ties the paths that the hidden half found to the files of the event that follows. */
function rememberPaths() {
  /** @type {WeakMap<object, string>} */
  const paths = new WeakMap()
  const get = paths.get.bind(paths)
  const set = paths.set.bind(paths)
  /** @type {readonly string[]} */
  let expected = []
  /** @param {FileList | null | undefined} files */
  const remember = (files) => {
    for (let at = 0; files && at < expected.length; at += 1) {
      const file = files[at]
      if (file) set(file, expected[at] ?? '')
    }
    expected = []
  }
  addEventListener('drop', (event) => remember(event.dataTransfer?.files), true)
  addEventListener('paste', (event) => remember(event.clipboardData?.files), true)
  addEventListener(
    'change',
    ({ target }) => {
      if (target instanceof HTMLInputElement) remember(target.files)
    },
    true,
  )
  return {
    /** @param {readonly string[]} next */
    expect(next) {
      expected = next
    },
    /** @param {unknown} file */
    pathOf: (file) => (typeof file === 'object' && file !== null && get(file)) || '',
  }
}
