// The hidden half of the bridge: it alone can reach the main process, and the page can't see it.

/**
 * @param {{
 *   readonly binding: string, readonly receiver: string, readonly handover: string,
 *   readonly valuesUrl: string, readonly secret: string,
 * }} settings
 */
export function startIsolatedHalf({ binding, receiver, handover, valuesUrl, secret }) {
  // Another site, or the browser's own page about a failed load, gets no bridge.
  if (window !== window.top || location.origin !== new URL(valuesUrl).origin) return
  /** @type {(text: string) => void} */
  const send = Reflect.get(globalThis, binding)
  /** @type {EventTarget | null} */
  let wire = null
  /** @param {string} text */
  const toPage = (text) => wire?.dispatchEvent(new CustomEvent('in', { detail: text }))

  const askValues = () => {
    const request = new XMLHttpRequest()
    request.open('POST', valuesUrl, false)
    request.send(secret)
    return request.responseText
  }

  document.addEventListener(
    handover,
    (event) => {
      event.stopImmediatePropagation()
      const holder = event instanceof MouseEvent ? event.relatedTarget : null
      wire = (holder instanceof Element && holder.shadowRoot?.firstChild) || null
      wire?.addEventListener('out', (message) => {
        if (message instanceof CustomEvent) send(message.detail)
      })
      toPage(`{"kind":"values","values":${askValues()}}`)
    },
    { once: true, capture: true },
  )

  const files = holdFiles(send)
  Object.defineProperty(globalThis, receiver, {
    value: {
      take: toPage,
      filesOf: files.filesOf,
      /** @param {number} id @param {readonly string[]} paths */
      release(id, paths) {
        toPage(JSON.stringify({ kind: 'paths', paths }))
        return files.release(id)
      },
    },
  })
  send('{"kind":"started"}')
}

/**
 * Finding a file's path takes a question to the main process, but pages ask for it while they handle
 * a drop, a paste or a choice. So such an event waits here until the paths are known; then a chosen
 * file is announced again, and a drop or paste happens again for real.
 * @param {(text: string) => void} send
 */
function holdFiles(send) {
  /** @type {{ readonly id: number, readonly files: File[], readonly event: Event } | null} */
  let held = null
  let lastId = 0
  let passes = false

  /** @param {Event} event @param {FileList | null | undefined} list */
  const hold = (event, list) => {
    if (!event.isTrusted) return
    if (passes || !list || list.length === 0) {
      passes = false
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    lastId += 1
    held = { id: lastId, files: [...list], event }
    const at = event instanceof DragEvent ? { x: event.clientX, y: event.clientY } : null
    send(JSON.stringify({ kind: 'files', id: lastId, gesture: event.type, at }))
  }
  addEventListener('drop', (event) => hold(event, event.dataTransfer?.files), true)
  addEventListener('paste', (event) => hold(event, event.clipboardData?.files), true)
  addEventListener(
    'input',
    (event) => {
      // The change event that follows says the same once more, and is the one that is held.
      if (event.isTrusted && event.target instanceof HTMLInputElement && event.target.files)
        event.stopImmediatePropagation()
    },
    true,
  )
  addEventListener(
    'change',
    (event) => {
      if (event.target instanceof HTMLInputElement) hold(event, event.target.files)
    },
    true,
  )

  return {
    /** @param {number} id */
    filesOf: (id) => (held?.id === id ? held.files : []),
    /** Answers whether the gesture must be made again. @param {number} id */
    release(id) {
      if (held?.id !== id) return false
      const { event } = held
      held = null
      if (event.type !== 'change') {
        passes = true
        return true
      }
      for (const type of ['input', 'change'])
        event.target?.dispatchEvent(new Event(type, { bubbles: true, composed: type === 'input' }))
      return false
    },
  }
}
