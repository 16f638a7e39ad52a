import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import { oneAtATime } from '../../shared/queues'
import type { HostPage, ProgramKeys, Report, StrayKey } from '../host-page/calls'
import type { Off } from '../types'
import type { InnerView } from '../view/inner-view'

/** How long the person must have typed nothing before the keyboard is lent. */
const PAUSE_MS = 600
const LOOK_AGAIN_MS = 50

/** A page may answer a key late, or never, as under a dialog. The person's keyboard doesn't wait for it. */
const LEND_MS = 400
const ANNOUNCE_AGAIN_MS = 50

/** What a press does to the focus comes after word of it. */
const PRESS_MS = 50

/** A busy browser reads its clocks a little apart, so one time for two keys comes out as two. */
const NEAR_MS = 20

/** Each key waits for that, and a text has many. */
const TOLD_MS = 50
const MOST_REMEMBERED = 8

/** What became of an announcement. */
type Answer = Extract<Report, { readonly number: number }>
const isAnswer = (report: Report): report is Answer => 'number' in report
const SHIFT = 8

const KEY_ROLES = ['announces', 'opens', 'holds', 'releases', 'admits', 'meets'] as const

/** They lie where Unicode has no characters. */
export function programKeys(viewNumber: number): ProgramKeys {
  const first = 0xf_00_00 + ((viewNumber * KEY_ROLES.length) % 0xff_f0)
  const keys = KEY_ROLES.map((role, at) => [role, String.fromCodePoint(first + at)])
  return Object.fromEntries(keys) as ProgramKeys
}

interface ProgramKey {
  readonly code: string
  /** When it was pressed. */
  readonly at: number
  /** It came where it wasn't meant to, and was stopped there. */
  isLost: boolean
}

/** For how long a program has waited for the person to pause. In the end it must go on. */
export interface Patience {
  leftMs: number
  hasEnded: boolean
}

interface LentKey {
  /** Its place on a keyboard, for one that is to be let through. */
  readonly code: string
  /** It writes or presses something where the focus is, and does so only in a page that it is meant for. */
  readonly isDown: boolean
}
const NO_KEY: LentKey = { code: '', isDown: false }

/** @param timestamp in seconds, as the browser's protocol counts them */
type Act = (timestamp: number) => Promise<unknown>

export interface Keyboard {
  /**
   * Runs `act` while the view has the keyboard. Keys with the time that it gets are let through; what the person
   * types meanwhile is pressed again after it. False for a key that the page never got.
   * @param key none for a press of the mouse: it needs the keyboard, but goes elsewhere
   */
  lend(view: InnerView, patience: Patience, act: Act, key?: LentKey): Promise<boolean>
  /** Until it is taken back, the app's page doesn't notice that it lends the keyboard. */
  hideFromApp(): Off
  /** Puts the person's keyboard into a view. */
  give(view: InnerView): Promise<void>
  /** Nobody types in a view that is out of sight or gone. */
  leave(view: InnerView): void
  /** What a view tells of the person's doings, or the page around the views. */
  hear(view: InnerView | null, report: Report): void
  /** Goes on at the other end of the app's page, where the Tab key has left it. */
  turn(isBack: boolean): void
}

/**
 * The window's keyboard. The browser sends keys to the view that has the focus, whoever presses them, so a
 * program needs the focus for as long as each key takes.
 */
export function createKeyboard(page: HostPage, main: InnerView): Keyboard {
  const inTurn = oneAtATime()
  /** Where the person types. */
  let owner = main
  let answerAnnouncement: (answer: Answer['kind']) => void = () => undefined
  /** Tells the last announcement from one that is heard late. It travels as the code of its key. */
  let announced = 1
  /** What programs pressed last, the newest first. Word of a lost one may come late. */
  let pressed: readonly ProgramKey[] = []
  let lastTyped = 0
  let isComposing = false
  let strays: StrayKey[] = []
  /** The last key that the app's page held back, as it counts them. */
  let lastHeld = 1
  const handedBack = new Map<InnerView, () => void>()
  /** Views that may have keys of the person's which we haven't heard of. */
  let unheard = 0
  let hiding = 0

  const isTyping = () => isComposing || Date.now() - lastTyped < PAUSE_MS
  /** Nobody else gets a turn while the person's own keys wait for one. */
  const untilPause = async (patience: Patience) => {
    while (isTyping() && patience.leftMs > 0) {
      patience.leftMs -= LOOK_AGAIN_MS
      await sleep(LOOK_AGAIN_MS)
    }
  }
  /** False when the person has begun to type after all, and null while a menu has the keyboard. */
  const borrow = async (view: InnerView, patience: Patience) => {
    if (view === owner) return true
    if (isTyping() && patience.leftMs > 0) return false
    owner.session.tell('Input.dispatchKeyEvent', pressOf(owner.programKeys.holds))
    unheard += 1
    return (await page.call('lendKeyboard', view.id)) || null
  }
  /** Presses the person's keys again, in their order, and lets the next ones through. */
  const pressAgain = () => {
    const keys = strays.toSorted((one, other) => one.at - other.at)
    strays = []
    for (const key of keys) pressForPerson(owner, describe(key))
    owner.session.tell(
      'Input.dispatchKeyEvent',
      pressOf(owner.programKeys.releases, { windowsVirtualKeyCode: lastHeld }),
    )
  }
  /** The focus may still be on its way: only the view itself knows that it has come. */
  const announce = async (view: InnerView, { code, at }: ProgramKey, isDown: boolean) => {
    announced = 1 + (announced % 6)
    const isHeard = new Promise<Answer['kind']>((resolve) => {
      answerAnnouncement = resolve
    })
    const announcement = pressOf(view.programKeys.announces, {
      code,
      timestamp: at / 1000,
      windowsVirtualKeyCode: announced,
      modifiers: isDown ? SHIFT : 0,
    })
    // The page may have led the focus on to one of its frames.
    for (let waited = 0; waited < LEND_MS; waited += ANNOUNCE_AGAIN_MS) {
      view.session.tell('Input.dispatchKeyEvent', announcement)
      const answer = await Promise.race([isHeard, sleep(ANNOUNCE_AGAIN_MS, null)])
      if (answer !== null) return answer
    }
    return 'unheard'
  }
  /** What the app's page has to tell of a key may come after the answer to that key. */
  const untilMainHasTold = () =>
    hasSettled(main.session.send('Runtime.evaluate', { expression: '0' }), TOLD_MS)
  const takeBack = async (view: InnerView) => {
    if (view !== owner) await page.call('focusView', owner.id).catch(() => undefined)
  }
  /** Once the view has told of all that came to it by mistake. One that stands still can't. */
  const release = async (view: InnerView) => {
    const told = new Promise<void>((resolve) => handedBack.set(view, resolve))
    view.askForKeys().catch(() => undefined)
    await hasSettled(told, LEND_MS)
    unheard -= 1
    if (unheard === 0) await inTurn(async () => pressAgain())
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
    async lend(view, patience, act, lent) {
      const { code, isDown } = lent ?? NO_KEY
      while (!patience.hasEnded) {
        if (view !== owner) await untilPause(patience)
        const done: { acting?: Promise<unknown>; key?: ProgramKey } = {}
        await inTurn(async () => {
          const isLent = await borrow(view, patience)
          if (isLent === false) return
          const key = { code, at: Date.now(), isLost: false }
          pressed = [key, ...pressed.slice(0, MOST_REMEMBERED - 1)]
          const heard = isLent && (await announce(view, key, isDown))
          // Pressed again, it would go to the same frame.
          if (heard === 'refused') done.acting = Promise.resolve()
          // A press leads out of a frame that stands still.
          if (heard === 'announced' || (heard === 'unheard' && !lent)) {
            const acting = act(key.at / 1000)
            done.acting = acting
            done.key = key
            const isAnswered = await hasSettled(acting, LEND_MS)
            // What comes of it late may take the focus once more.
            if (!isAnswered) void hasSettled(acting).then(() => inTurn(() => takeBack(view)))
          }
          await takeBack(view)
          if (view !== owner || isLent === null) void release(view)
        })
        if (done.acting) {
          await done.acting
          await untilMainHasTold()
          return done.key?.isLost !== true
        }
        await sleep(LOOK_AGAIN_MS)
      }
      throw new Error('The input has ended')
    },
    async give(view) {
      owner = view
      await page.call('focusView', view.id)
    },
    leave(view) {
      if (owner !== view) return
      owner = main
      isComposing = false
      page.tell('focusView', main.id)
    },
    hear(view, report) {
      if (report.kind === 'typing') isComposing = report.isComposing
      if (/^(typing|input|stray)$/.test(report.kind)) lastTyped = Date.now()
      if (isAnswer(report) && report.number === announced) answerAnnouncement(report.kind)
      if (view && report.kind === 'handedBack') handedBack.get(view)?.()
      if (view && report.kind === 'press' && !(view.isAppPage && owner === view)) {
        const isNew = owner !== view
        owner = view
        inTurn(async () => {
          if (!view.isAppPage) {
            await sleep(PRESS_MS)
            await hasSettled(view.noteFocus(), LEND_MS)
          }
          if (isNew) await page.call('focusView', owner.id)
        }).catch(() => undefined)
      }
      if (report.kind !== 'stray') return
      const ofProgram = pressed.find(
        ({ code, at }) => report.code === code && Math.abs(report.at - at) < NEAR_MS,
      )
      if (ofProgram) {
        if (report.type === 'keydown') ofProgram.isLost = true
        return
      }
      // From the page around the views it leads on by itself.
      if (!view && report.key === 'Tab') return
      strays.push(report)
      lastHeld = report.heldCode ?? lastHeld
      if (unheard > 0) return
      inTurn(async () => {
        // Where no view has the focus, the key would come back for ever.
        if (!view) await page.call('lendKeyboard', owner.id)
        pressAgain()
      }).catch(() => undefined)
    },
    turn(isBack) {
      // A program has left its page. The keyboard goes back to the person anyway.
      if (unheard > 0) return
      owner = main
      inTurn(async () => {
        await page.call('focusView', main.id)
        const tab = { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9, modifiers: isBack ? 8 : 0 }
        pressForPerson(main, { type: 'rawKeyDown', ...tab })
        pressForPerson(main, { type: 'keyUp', ...tab })
      }).catch(() => undefined)
    },
  }
}

/** Presses a key that the person means for this view. Without its announcement it would be handed back. */
export function pressForPerson(
  { session, programKeys }: Pick<InnerView, 'session' | 'programKeys'>,
  key: Protocol.Input.DispatchKeyEventRequest,
): void {
  const timestamp = Date.now() / 1000
  session.tell('Input.dispatchKeyEvent', pressOf(programKeys.opens, { timestamp, code: key.code }))
  session.tell('Input.dispatchKeyEvent', { ...key, timestamp })
}

/** Whether the work has ended in time, however it did. */
const hasSettled = (work: Promise<unknown>, ms?: number): Promise<boolean> => {
  const settled = work.then(
    () => true,
    () => true,
  )
  return ms === undefined ? settled : Promise.race([settled, sleep(ms, false)])
}

/** One of the keys that no keyboard has. */
const pressOf = (key: string, more: Partial<Protocol.Input.DispatchKeyEventRequest> = {}) =>
  ({ ...more, type: 'rawKeyDown', key }) as const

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
