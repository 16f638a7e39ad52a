import { setTimeout as sleep } from 'node:timers/promises'
import type { HostPage, Report, StrayKey } from '../host-page/calls'
import type { Off } from '../types'
import type { InnerView } from '../view/inner-view'

/** How long the person must have typed nothing before the keyboard is lent. */
const PAUSE_MS = 600
const LOOK_AGAIN_MS = 50

/** Keys that no keyboard has. They tell a page's hidden script whose key comes next. */
export const PROGRAM_KEYS = { announces: '\u{F1A3B}', opens: '\u{F1A3C}' }

/** For how long a program has waited for the person to pause. In the end it must go on. */
export interface Patience {
  leftMs: number
}

export interface Keyboard {
  /** Runs `act` while the view has the keyboard. What the person types meanwhile is pressed again after it. */
  lend(view: InnerView, patience: Patience, act: () => Promise<unknown>): Promise<void>
  /** Until it is taken back, the app's page doesn't notice that it lends the keyboard. */
  hideFromApp(): Off
  /** Puts the person's keyboard into a view. */
  give(view: InnerView): Promise<void>
  /** Nobody types in a view that is out of sight or gone. */
  leave(view: InnerView): void
  /** What a view tells of the person's doings. */
  hear(view: InnerView, report: Report): void
}

/**
 * The window's keyboard. The browser sends keys to the view that has the focus, whoever presses them, so a
 * program needs the focus for as long as each key takes.
 */
export function createKeyboard(page: HostPage, main: InnerView): Keyboard {
  let turn: Promise<unknown> = Promise.resolve()
  /** Where the person types. */
  let owner = main
  let isAstray = false
  let lastTyped = 0
  let isComposing = false
  let strays: StrayKey[] = []
  let hiding = 0

  const inTurn = async (work: () => Promise<void>) => {
    const mine = turn.then(work)
    turn = mine.catch(() => undefined)
    await mine
  }
  const isTyping = () => isComposing || Date.now() - lastTyped < PAUSE_MS
  /** Nobody else gets a turn while the person's own keys wait for one. */
  const untilPause = async (patience: Patience) => {
    while (isTyping() && patience.leftMs > 0) {
      patience.leftMs -= LOOK_AGAIN_MS
      await sleep(LOOK_AGAIN_MS)
    }
  }
  /** False while a menu has the keyboard, and when the person has begun to type after all. */
  const borrow = async (view: InnerView, patience: Patience) => {
    if (view === owner) return true
    if (isTyping() && patience.leftMs > 0) return false
    return (await page.call('lendKeyboard', view.id)) !== false
  }
  const pressAgain = async () => {
    const keys = strays.toSorted((one, other) => one.at - other.at)
    strays = []
    if (keys.length === 0) return
    const { session, isAppPage } = owner
    if (!isAppPage) session.tell('Input.dispatchKeyEvent', pressOf(PROGRAM_KEYS.opens))
    await Promise.all(keys.map((key) => session.send('Input.dispatchKeyEvent', describe(key))))
  }
  /** A page whose window lies behind others knows that already. */
  const emulateFocus = async () => {
    const { session } = main
    const { result } = await session.send('Runtime.evaluate', { expression: 'document.hasFocus()' })
    if (result.value === true && hiding > 0)
      session.tell('Emulation.setFocusEmulationEnabled', { enabled: true })
  }
  return {
    hideFromApp() {
      hiding += 1
      if (hiding === 1) emulateFocus().catch(() => undefined)
      return () => {
        hiding -= 1
        if (hiding === 0)
          main.session.tell('Emulation.setFocusEmulationEnabled', { enabled: false })
      }
    },
    async lend(view, patience, act) {
      for (let isDone = false; !isDone;) {
        if (view !== owner) await untilPause(patience)
        await inTurn(async () => {
          if (!(await borrow(view, patience))) return
          isAstray = false
          try {
            await act()
          } finally {
            if (view !== owner) await page.call('focusView', owner.id)
            await pressAgain()
          }
          // The person may have pressed into the app's page in between, which let nothing through.
          isDone = !isAstray
        })
        if (!isDone) await sleep(LOOK_AGAIN_MS)
      }
    },
    async give(view) {
      owner = view
      await page.call('focusView', view.id)
    },
    leave(view) {
      if (owner !== view) return
      owner = main
      page.tell('focusView', main.id)
    },
    hear(view, report) {
      if (report.kind === 'typing') isComposing = report.isComposing
      if (/^(typing|input|stray)$/.test(report.kind)) lastTyped = Date.now()
      if (report.kind === 'astray') isAstray = true
      if (report.kind === 'press' && owner !== view) {
        owner = view
        inTurn(() => page.call('focusView', owner.id)).catch(() => undefined)
      }
      if (report.kind !== 'stray') return
      strays.push(report)
      inTurn(pressAgain).catch(() => undefined)
    },
  }
}

/** One of the keys that no keyboard has. */
export const pressOf = (key: string, timestamp?: number) =>
  ({ type: 'rawKeyDown', key, timestamp }) as const

/** The key as it was pressed, with what it writes. */
function describe({ type, key, code, keyCode, location, repeat, modifiers }: StrayKey) {
  const about = {
    key,
    code,
    windowsVirtualKeyCode: keyCode,
    modifiers,
    // Left and right only: the number pad has a mark of its own.
    location: location === 3 ? 0 : location,
    isKeypad: location === 3,
  }
  if (type === 'keyup') return { type: 'keyUp', ...about } as const
  const isCommand = (modifiers & 7) !== 0
  // Names of keys are words; what a key writes is a single character.
  const text = key === 'Enter' ? '\r' : /^.$/u.test(key) && !isCommand ? key : undefined
  return {
    type: text === undefined ? 'rawKeyDown' : 'keyDown',
    ...about,
    text,
    unmodifiedText: text,
    autoRepeat: repeat,
  } as const
}
