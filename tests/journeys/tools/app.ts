import { type ChildProcess, execFileSync, fork } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { freePort } from '../../../main/server/launch/fixtures/trial'
import { prepareTrial } from '../../../scripts/trial.mjs'
import { fillHome, addOwnModel } from './set-up-home'

/** A busy machine makes the app slow, not wrong. */
const SEEN_WITHIN_MS = 90_000
const root = join(import.meta.dirname, '../../..')

export { freePort }

export interface StartOptions {
  /** A folder that another run has used: the app is started again on its state. */
  readonly home?: string
  /** Begins at home, as after a first run. */
  readonly isSetUp?: boolean
  /** With a model server of one's own, by its address. */
  readonly ownModel?: string
  readonly size?: { readonly width: number; readonly height: number }
  readonly env?: Readonly<Record<string, string>>
}

/** The built app with a state of its own, and the hands and eyes of a person on its page. */
export interface JourneyApp {
  readonly home: string
  /** Waits for the page, without a look at its places: it would have to lay itself out before it is ready to. */
  loaded(): Promise<void>
  /** Waits until a text or a selector can be seen. */
  see(what: string): Promise<void>
  notSee(what: string): Promise<void>
  /** Presses what carries this name, text or selector, as a mouse does. */
  click(what: string): Promise<void>
  /** The second half of a double press, on whatever stands there by now. */
  clickAgain(): Promise<void>
  /** Into the field that has the focus. Where another had it before, see to it that it has moved. */
  type(text: string): Promise<void>
  /** "Enter", "Tab", "Control+n". */
  press(keys: string): Promise<void>
  evaluate<T>(source: string): Promise<T>
  picture(file: string): Promise<void>
  reload(): Promise<void>
  /** Ends the page's process, as a fault in it would, and waits for the next one. */
  crashPage(): Promise<void>
  /** For how long the page's own thread has worked, whatever else the machine did meanwhile. */
  workedMs(): Promise<number>
  /** What the page's scripts hold, without what they have let go. */
  heldBytes(): Promise<number>
  /** Ends the app as the system does at a log-out, and answers its exit code. */
  quit(): Promise<number | null>
  /** Ends it by its window, as people do. */
  close(): Promise<number | null>
  kill(signal: NodeJS.Signals): Promise<void>
  /** Ends everything at once and without a word, as a power cut does: the app, its browser, its server. */
  crash(): Promise<void>
  /** Everything that the app printed. */
  log(): string
}

/** Runs a journey, saves a picture when it fails, and leaves nothing behind. */
export async function journey(
  name: string,
  options: StartOptions,
  walk: (app: JourneyApp) => Promise<void>,
): Promise<void> {
  const app = await startApp(options)
  try {
    await walk(app)
  } catch (error) {
    const file = join(root, 'dist', `failed-${name.replaceAll(/\W+/g, '-')}.png`)
    await app.picture(file).catch(() => {})
    throw new Error(
      `${String(error)}\nA picture of the window: ${file}\n${app.log().slice(-4000)}`,
      {
        cause: error,
      },
    )
  } finally {
    await app.quit()
    if (!options.home) await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}

export async function startApp(options: StartOptions = {}): Promise<JourneyApp> {
  const home = options.home ?? (await mkdtemp(join(tmpdir(), 'brisel-journey-')))
  if (options.isSetUp) await fillHome(home, (model) => startApp({ home: model }))
  if (options.ownModel) await addOwnModel(home, options.ownModel)
  const child = fork(join(root, 'dist/node/main.js'), [], {
    env: {
      ...prepareTrial(home, { serverPort: await freePort() }),
      BRISEL_HEADLESS: '1',
      // Journeys read English, whatever the machine speaks.
      LC_ALL: 'C.UTF-8',
      BRISEL_AGENT_SPEED: '20',
      ...options.env,
    },
    execArgv: [],
    silent: true,
  })
  const printed: string[] = []
  child.stdout?.on('data', (chunk) => printed.push(String(chunk)))
  child.stderr?.on('data', (chunk) => printed.push(String(chunk)))
  const log = () => printed.join('')
  const send = await connect(child, log)
  const app = { home, log, ...hands(send), ...endings(child) }
  try {
    // The window stands before its page has loaded.
    await app.loaded()
    // What turns and pulses would keep the machine drawing, where many journeys run side by side.
    const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }]
    await send('Emulation.setEmulatedMedia', { features })
    if (options.size) await resize(send, options.size)
    if (options.isSetUp) await app.see('#root textarea')
    return app
  } catch (error) {
    // Nobody else knows of it.
    await app.quit()
    throw error
  }
}

type Send = <T>(method: string, params?: object) => Promise<T>

/** The page's size and its window's, once they rest: the page takes a new one a little later. */
const SETTLED_SIZE = `new Promise((done) => {
  const look = (before) => {
    const now = [innerWidth, innerHeight, outerWidth, outerHeight]
    if (String(now) === String(before)) done(now)
    else setTimeout(look, 100, now)
  }
  look()
})`

/** Gives the page this size: the window is as much larger as its own frame needs. */
async function resize(send: Send, size: { width: number; height: number }): Promise<void> {
  // On a busy machine the old size may rest for a while. It asks for the same again.
  for (let tries = 0; tries < 20; tries += 1) {
    const { result } = await send<{ result: { value: readonly [number, number, number, number] } }>(
      'Runtime.evaluate',
      { expression: SETTLED_SIZE, awaitPromise: true, returnByValue: true },
    )
    const [width, height, outerWidth, outerHeight] = result.value
    if (width === size.width && height === size.height) return
    await send('Window.setBounds', {
      x: 0,
      y: 0,
      width: size.width + outerWidth - width,
      height: size.height + outerHeight - height,
    })
  }
}

/** Waits for the page's window, then answers how to speak to it. */
async function connect(child: ChildProcess, log: () => string): Promise<Send> {
  const waiting = new Map<number, { resolve(value: never): void; reject(error: Error): void }>()
  let last = 0
  await new Promise<void>((resolve, reject) => {
    child.on(
      'message',
      (message: { ready?: true; id?: number; result?: never; error?: string }) => {
        if (message.ready) resolve()
        const call = waiting.get(message.id ?? 0)
        if (!call) return
        waiting.delete(message.id ?? 0)
        if (message.error) call.reject(new Error(message.error))
        else call.resolve(message.result as never)
      },
    )
    child.on('exit', (code) => {
      const gone = new Error(`The app ended with ${code}.\n${log()}`)
      reject(gone)
      for (const call of waiting.values()) call.reject(gone)
    })
  })
  return (method, params) =>
    new Promise((resolve, reject) => {
      last += 1
      waiting.set(last, { resolve, reject })
      child.send({ id: last, method, params })
    })
}

/** Finds what a person means by a text: a control's name first, then any text that can be seen. */
const FIND = `(what) => {
  const seen = (element) => {
    const box = element.getBoundingClientRect()
    return box.width > 0 && box.height > 0 && getComputedStyle(element).visibility !== 'hidden'
      && !element.closest('[inert], [aria-hidden="true"], .behind-welcome')
  }
  const bySelector = /^[.#[]/.test(what) ? [...document.querySelectorAll(what)].filter(seen) : []
  if (bySelector.length) return bySelector.at(-1)
  const controls = [...document.querySelectorAll('button, a, input, textarea, select, [role], [contenteditable]')]
  const name = (element) => (element.getAttribute('aria-label') ?? element.getAttribute('placeholder') ?? element.textContent ?? '').trim()
  const named = controls.findLast((element) => name(element) === what && seen(element))
  if (named) return named
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  let found = null
  while (walker.nextNode()) {
    const element = walker.currentNode.parentElement
    if (element && walker.currentNode.data.includes(what) && seen(element)) found = element
  }
  return found ?? controls.findLast((element) => name(element).includes(what) && seen(element)) ?? null
}`

/** Looks in the page itself: to ask it again and again would keep four processes busy. */
const awaited = (test: string) => `new Promise((done, fail) => {
  const end = Date.now() + 1000
  const look = () => {
    try {
      const holds = ${test}
      if (holds || Date.now() > end) done(holds)
      else setTimeout(look, 50)
    } catch (error) {
      fail(error)
    }
  }
  look()
})`

const TYPES_SOMEWHERE = `document.activeElement?.matches('input, textarea, iframe, webview') ||
  document.activeElement?.isContentEditable`

function hands(send: Send) {
  async function evaluate<T>(source: string): Promise<T> {
    const answer = await send<{
      result: { value: T }
      exceptionDetails?: { text: string; exception?: { description?: string } }
    }>('Runtime.evaluate', { expression: source, awaitPromise: true, returnByValue: true })
    const thrown = answer.exceptionDetails
    if (thrown) throw new Error(thrown.exception?.description ?? thrown.text)
    return answer.result.value
  }

  async function until(what: string, test: string): Promise<void> {
    const end = Date.now() + SEEN_WITHIN_MS
    while (Date.now() < end) {
      if (await evaluate<boolean>(awaited(test)).catch(() => false)) return
      await wait(50)
    }
    throw new Error(`Waited in vain: ${what}`)
  }

  /** A page that is about to die may answer nothing at all. */
  async function replaced(end: () => Promise<unknown>): Promise<void> {
    await evaluate('globalThis.isOld = true')
    end().catch(() => {})
    const isThere = `!globalThis.isOld && document.readyState === 'complete'`
    const look = () => evaluate<boolean>(isThere).catch(() => false)
    while (!(await Promise.race([look(), wait(2000, false)]))) await wait(50)
  }

  const find = (what: string) => `(${FIND})(${JSON.stringify(what)})`
  const see = (what: string) => until(`to see "${what}"`, `${find(what)} !== null`)

  /** A person waits until what they aim at can be pressed and has stopped moving, and aims anew when it goes. */
  async function restingPlace(what: string): Promise<{ x: number; y: number }> {
    await until(`to press "${what}"`, `${find(what)}?.matches(':disabled') === false`)
    const point = await evaluate<{ x: number; y: number } | null>(`(async () => {
      const element = ${find(what)}
      element?.scrollIntoView({ block: 'nearest' })
      let box = {}
      for (let still = 0, frames = 0; still < 3 && frames < 60; frames += 1) {
        await new Promise(requestAnimationFrame)
        if (!element?.isConnected) return null
        const now = element.getBoundingClientRect()
        still = now.x === box.x && now.y === box.y ? still + 1 : 0
        box = now
      }
      addEventListener('pointerdown', (event) => {
        const { x, y } = element.getBoundingClientRect()
        const isThere = element.isConnected && x === box.x && y === box.y
        // A word may move within its button.
        const pressed = element.closest('button, a, [role]') ?? element
        globalThis.hasMissed = !isThere && !event.composedPath().includes(pressed)
      }, { capture: true, once: true })
      return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    })()`)
    return point ?? restingPlace(what)
  }

  let pointer = { x: 0, y: 0 }
  async function pressButton(clickCount: number): Promise<void> {
    const button = { ...pointer, button: 'left', clickCount }
    await send('Input.dispatchMouseEvent', { type: 'mousePressed', ...button })
    await send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...button })
  }

  return {
    evaluate,
    loaded: () =>
      until(
        'for the page to load',
        `document.readyState === 'complete' && document.getElementById('root') !== null`,
      ),
    see,
    notSee: (what: string) => until(`for "${what}" to go`, `${find(what)} === null`),
    async click(what: string) {
      // What went away from under the pointer is pressed again.
      for (let hasMissed = true; hasMissed;) {
        pointer = await restingPlace(what)
        await send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...pointer })
        await pressButton(1)
        hasMissed = await evaluate<boolean>('globalThis.hasMissed === true').catch(() => false)
      }
    },
    clickAgain: () => pressButton(2),
    async type(text: string) {
      // What has just opened takes the focus a little later.
      await until('for a field with the focus', TYPES_SOMEWHERE)
      await send('Input.insertText', { text })
    },
    async press(keys: string) {
      const event = keyEvent(keys)
      await send('Input.dispatchKeyEvent', {
        type: event.text ? 'keyDown' : 'rawKeyDown',
        ...event,
      })
      await send('Input.dispatchKeyEvent', { type: 'keyUp', ...event, text: undefined })
    },
    async picture(file: string) {
      const { data } = await send<{ data: string }>('Page.captureScreenshot', { format: 'png' })
      await writeFile(file, Buffer.from(data, 'base64'))
    },
    reload: () => replaced(() => evaluate('void setTimeout(() => location.reload(), 0)')),
    crashPage: () => replaced(() => send('Page.crash')),
    async workedMs() {
      await send('Performance.enable', { timeDomain: 'threadTicks' })
      const { metrics } = await send<{ metrics: readonly { name: string; value: number }[] }>(
        'Performance.getMetrics',
      )
      return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
    },
    async heldBytes() {
      await send('HeapProfiler.collectGarbage')
      return (await send<{ usedSize: number }>('Runtime.getHeapUsage')).usedSize
    },
  }
}

const modifierBits = { Alt: 1, Control: 2, Meta: 4, Shift: 8 } as const
const keyCodes: Readonly<Record<string, number>> = {
  Enter: 13,
  Tab: 9,
  Escape: 27,
  Backspace: 8,
  Delete: 46,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Home: 36,
  End: 35,
}

function keyEvent(keys: string) {
  const parts = keys.split('+')
  const key = parts.at(-1) === 'Space' ? ' ' : (parts.at(-1) ?? '')
  const held = parts.slice(0, -1) as (keyof typeof modifierBits)[]
  const modifiers = held.reduce((bits, name) => bits | modifierBits[name], 0)
  const isCharacter = key.length === 1
  const prints = modifiers === 0 || modifiers === modifierBits.Shift
  const text = key === 'Enter' ? '\r' : isCharacter && prints ? key : undefined
  return {
    key,
    code:
      isCharacter && /[a-z]/i.test(key) ? `Key${key.toUpperCase()}` : key === ' ' ? 'Space' : key,
    modifiers,
    // Signs have codes of their own: that of a full stop would be "Delete".
    windowsVirtualKeyCode:
      keyCodes[key] ?? (/^[\w ]$/.test(key) ? key.toUpperCase().charCodeAt(0) : 0),
    text,
  }
}

function endings(child: ChildProcess) {
  const ended = new Promise<number | null>((resolve) => child.on('exit', resolve))
  return {
    async quit() {
      const runs = child.exitCode === null && child.signalCode === null
      if (runs && process.platform === 'win32') closeWindow(child)
      else if (runs) child.kill('SIGTERM')
      return ended
    },
    async close() {
      closeWindow(child)
      return ended
    },
    async kill(signal: NodeJS.Signals) {
      child.kill(signal)
      await ended
    },
    async crash() {
      killWithAll(child.pid ?? 0)
      await ended
    },
  }
}

/** All that there is on Windows, which knows no signal that asks a program to end. One without a window hears nothing. */
function closeWindow(child: ChildProcess): void {
  if (child.connected) child.send({ id: 0, method: 'Window.close' })
  setTimeout(() => child.kill(), 20_000).unref()
}

/** As a power cut ends a program with all that it has started. */
export function killWithAll(first: number): void {
  for (const pid of processesBelow(first)) killQuietly(pid)
}

/** A process and all that it has started, and so on. */
function processesBelow(first: number): readonly number[] {
  const lines = execFileSync('ps', ['-A', '-o', 'pid=,ppid=']).toString().trim().split('\n')
  const pairs = lines.map((line) => line.trim().split(/\s+/).map(Number))
  const found = [first]
  for (const parent of found) {
    for (const [pid = 0, of] of pairs) if (of === parent) found.push(pid)
  }
  return found
}

function killQuietly(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It had ended by itself.
  }
}
