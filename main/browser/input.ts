import { setTimeout as sleep } from 'node:timers/promises'
import type { Point, Size, ViewInput } from '../../shell/types'
import { type KeyDef, type KeyPress, type Modifier, MODIFIERS } from './input-keys'
import { SELECT_ALL_KEY, TYPED_KEYS } from './input-keys'

/** What makes input look like a person's. Tests bring a clock and chances of their own. */
export interface Pacing {
  sleep(ms: number): Promise<unknown>
  /** From 0 to 1, without 1. */
  random(): number
}
export const realPacing: Pacing = { sleep: (ms) => sleep(ms), random: Math.random }

export type Button = 'left' | 'right' | 'middle'
const BUTTON_BITS = { left: 1, right: 2, middle: 4 }

/** So many characters of a text are typed; the rest goes in by the piece, or a long one would never end. */
const KEYED_CHARS = 100
const INSERTED_CHUNK_CHARS = 40
/** What one notch of a mouse wheel scrolls. */
const TICK_PX = 120

/** The editing commands that a Mac's programs, not its pages, have for these keys. */
const MAC_COMMANDS: Readonly<Record<string, string>> = {
  a: 'selectAll',
  c: 'copy',
  x: 'cut',
  z: 'undo',
}

const inside = (at: number, size: number) => Math.max(0, Math.min(at, size - 1))

/** The agent's hands for one step: a mouse that moves as people move it, and a keyboard. */
export class AgentInput {
  readonly #input: Pick<ViewInput, 'send'>
  readonly #pacing: Pacing
  readonly #platform: NodeJS.Platform
  #mouse: Point
  #edge: Size = { width: Infinity, height: Infinity }

  constructor(
    input: Pick<ViewInput, 'send'>,
    pacing: Pacing,
    start: Point,
    platform: NodeJS.Platform = process.platform,
  ) {
    this.#input = input
    this.#pacing = pacing
    this.#mouse = start
    this.#platform = platform
  }

  /** Beyond its view the pointer would be over the app. */
  stayWithin({ width, height }: Size): void {
    this.#edge = { width, height }
  }

  get position(): Point {
    return { ...this.#mouse }
  }

  async #pause(minimum: number, spread: number): Promise<void> {
    await this.#pacing.sleep(minimum + this.#pacing.random() * spread)
  }

  async #mouseEvent(type: string, at: Point, more: object): Promise<void> {
    const event = { type, x: at.x, y: at.y, pointerType: 'mouse', ...more }
    await this.#input.send('Input.dispatchMouseEvent', event)
  }

  /** Along a slight curve, slow at both ends. */
  async moveTo(to: Point, heldButtons = 0): Promise<void> {
    const from = this.#mouse
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    const distance = Math.hypot(dx, dy)
    if (distance >= 1) {
      const steps = Math.min(28, Math.max(5, Math.round(distance / 35)))
      const bend = (this.#pacing.random() - 0.5) * Math.min(80, 0.2 * distance)
      const button = heldButtons === 0 ? 'none' : 'left'
      for (let step = 1; step <= steps; step += 1) {
        const t = step / steps
        const eased = t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
        const arc = step === steps ? 0 : Math.sin(Math.PI * t) * bend
        const at = {
          x: inside(from.x + dx * eased - (dy / distance) * arc, this.#edge.width),
          y: inside(from.y + dy * eased + (dx / distance) * arc, this.#edge.height),
        }
        await this.#mouseEvent('mouseMoved', at, { button, buttons: heldButtons })
        await this.#pause(6, 10)
      }
    }
    this.#mouse = to
  }

  async click(at: Point, button: Button, clicks: number): Promise<void> {
    await this.moveTo(at)
    await this.#pause(40, 80)
    for (let clickCount = 1; clickCount <= clicks; clickCount += 1) {
      if (clickCount > 1) await this.#pause(60, 60)
      const pressed = { button, buttons: BUTTON_BITS[button], clickCount }
      await this.#mouseEvent('mousePressed', at, pressed)
      await this.#pause(50, 60)
      await this.#mouseEvent('mouseReleased', at, { button, buttons: 0, clickCount })
    }
  }

  async wheel(at: Point, deltaX: number, deltaY: number): Promise<void> {
    await this.moveTo(at)
    const ticks = Math.max(1, Math.ceil(Math.max(Math.abs(deltaX), Math.abs(deltaY)) / TICK_PX))
    const tick = { button: 'none', buttons: 0, deltaX: deltaX / ticks, deltaY: deltaY / ticks }
    for (let count = 0; count < ticks; count += 1) {
      await this.#mouseEvent('mouseWheel', at, tick)
      await this.#pause(16, 30)
    }
  }

  async drag(from: Point, to: Point): Promise<void> {
    const button = { button: 'left', clickCount: 1 }
    await this.moveTo(from)
    await this.#pause(40, 60)
    await this.#mouseEvent('mousePressed', from, { ...button, buttons: BUTTON_BITS.left })
    await this.#pause(60, 60)
    await this.moveTo(to, BUTTON_BITS.left)
    await this.#pause(40, 60)
    await this.#mouseEvent('mouseReleased', to, { ...button, buttons: 0 })
  }

  async #keyEvent(type: string, def: KeyDef, modifiers: number, more: object = {}): Promise<void> {
    const { key, code, keyCode: windowsVirtualKeyCode } = def
    const event = { type, key, code, windowsVirtualKeyCode, modifiers, ...more }
    await this.#input.send('Input.dispatchKeyEvent', event)
  }

  async press({ modifiers, key }: KeyPress): Promise<void> {
    const needsShift = key.shift && !modifiers.includes('Shift')
    const held: readonly Modifier[] = needsShift ? [...modifiers, 'Shift'] : modifiers
    const bitsOf = (names: readonly Modifier[]) =>
      names.reduce((bits, name) => bits | MODIFIERS[name].bit, 0)
    for (const [at, name] of held.entries())
      await this.#keyEvent('rawKeyDown', MODIFIERS[name].key, bitsOf(held.slice(0, at + 1)))
    const isShortcut = held.some((name) => name !== 'Shift')
    const text = isShortcut ? undefined : key.text
    const command =
      this.#platform === 'darwin' && held.includes('Meta')
        ? MAC_COMMANDS[key.key.toLowerCase()]
        : undefined
    await this.#keyEvent(text === undefined ? 'rawKeyDown' : 'keyDown', key, bitsOf(held), {
      ...(text === undefined ? {} : { text, unmodifiedText: text }),
      ...(command === undefined ? {} : { commands: [command] }),
    })
    await this.#pause(30, 50)
    await this.#keyEvent('keyUp', key, bitsOf(held))
    for (const [at, name] of [...held.entries()].toReversed())
      await this.#keyEvent('keyUp', MODIFIERS[name].key, bitsOf(held.slice(0, at)))
  }

  selectAll(): Promise<void> {
    const held = this.#platform === 'darwin' ? 'Meta' : 'Control'
    return this.press({ modifiers: [held], key: SELECT_ALL_KEY })
  }

  /** @param check run before each key; it ends the typing by failing */
  async typeText(text: string, check: () => Promise<void>): Promise<void> {
    const characters = Array.from(text)
    for (const character of characters.slice(0, KEYED_CHARS)) {
      await check()
      const key = TYPED_KEYS.get(character)
      if (key) await this.press({ modifiers: [], key })
      else await this.#input.send('Input.insertText', { text: character })
      await this.#pause(35, 90)
    }
    for (let at = KEYED_CHARS; at < characters.length; at += INSERTED_CHUNK_CHARS) {
      await check()
      const piece = characters.slice(at, at + INSERTED_CHUNK_CHARS).join('')
      await this.#input.send('Input.insertText', { text: piece })
    }
  }
}
