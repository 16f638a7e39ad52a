/** One key of the agent's keyboard, named as a page's keyboard events name it. */
export interface KeyDef {
  readonly key: string
  readonly code: string
  /** As Windows numbers it. */
  readonly keyCode: number
  readonly text?: string
  /** The character needs Shift. */
  readonly shift?: true
}

/** Each with its bit and the key that holds it down. */
export const MODIFIERS = {
  Alt: { bit: 1, key: { key: 'Alt', code: 'AltLeft', keyCode: 18 } },
  Control: { bit: 2, key: { key: 'Control', code: 'ControlLeft', keyCode: 17 } },
  Meta: { bit: 4, key: { key: 'Meta', code: 'MetaLeft', keyCode: 91 } },
  Shift: { bit: 8, key: { key: 'Shift', code: 'ShiftLeft', keyCode: 16 } },
} as const
export type Modifier = keyof typeof MODIFIERS

export interface KeyPress {
  /** In the order in which they go down. */
  readonly modifiers: readonly Modifier[]
  readonly key: KeyDef
}

/** A plain character, the one with Shift, and their key on a US keyboard. */
const SIGNS: readonly (readonly [plain: string, shifted: string, code: string, keyCode: number])[] =
  [
    ['-', '_', 'Minus', 189],
    ['=', '+', 'Equal', 187],
    ['[', '{', 'BracketLeft', 219],
    [']', '}', 'BracketRight', 221],
    ['\\', '|', 'Backslash', 220],
    [';', ':', 'Semicolon', 186],
    ["'", '"', 'Quote', 222],
    [',', '<', 'Comma', 188],
    ['.', '>', 'Period', 190],
    ['/', '?', 'Slash', 191],
    ['`', '~', 'Backquote', 192],
    ...Array.from('abcdefghijklmnopqrstuvwxyz', (letter, at) => {
      const capital = letter.toUpperCase()
      return [letter, capital, `Key${capital}`, 65 + at] as const
    }),
    ...Array.from(
      ')!@#$%^&*(',
      (sign, digit) => [`${digit}`, sign, `Digit${digit}`, 48 + digit] as const,
    ),
  ]

const characters: readonly KeyDef[] = [
  ...SIGNS.flatMap(([plain, shifted, code, keyCode]): KeyDef[] => [
    { key: plain, text: plain, code, keyCode },
    { key: shifted, text: shifted, code, keyCode, shift: true },
  ]),
  { key: ' ', text: ' ', code: 'Space', keyCode: 32 },
]

const ENTER: KeyDef = { key: 'Enter', code: 'Enter', keyCode: 13, text: '\r' }

const NAMED = {
  Tab: 9,
  Backspace: 8,
  Escape: 27,
  Delete: 46,
  ArrowUp: 38,
  ArrowDown: 40,
  ArrowLeft: 37,
  ArrowRight: 39,
  Home: 36,
  End: 35,
  PageUp: 33,
  PageDown: 34,
  ...Object.fromEntries(Array.from({ length: 12 }, (_, at) => [`F${at + 1}`, 112 + at])),
}

const byName = (keys: readonly KeyDef[]) => new Map(keys.map((def) => [def.key, def]))

/** Every key that a step may name. */
const KEYS = byName([
  ...characters,
  ENTER,
  ...Object.entries(NAMED).map(([key, keyCode]) => ({ key, code: key, keyCode })),
])

/** What is typed as a key. A tab goes in as text, or it would move the focus. */
export const TYPED_KEYS = new Map([...byName(characters), ['\n', ENTER]])

export const BACKSPACE: KeyPress = {
  modifiers: [],
  key: { key: 'Backspace', code: 'Backspace', keyCode: NAMED.Backspace },
}
export const SELECT_ALL_KEY: KeyDef = { key: 'a', code: 'KeyA', keyCode: 65 }
export const PRESS_ENTER: KeyPress = { modifiers: [], key: ENTER }

const isModifier = (name: string): name is Modifier => Object.hasOwn(MODIFIERS, name)

/** Reads "Control+Shift+a" and the like. Null for anything that names no key exactly. */
export function parseKeyCombo(text: string): KeyPress | null {
  const endsInPlus = text.endsWith('++')
  const held = endsInPlus ? text.slice(0, -2).split('+').filter(Boolean) : text.split('+')
  const name = endsInPlus ? '+' : held.pop()
  const key = KEYS.get(name ?? '')
  const modifiers = held.filter(isModifier)
  const isExact = modifiers.length === held.length && new Set(held).size === held.length
  return key && isExact ? { modifiers, key } : null
}

/** Whether the key changes the text that it meets, whatever is held with it: Control+X cuts. */
export const editsText = ({ key: { key, text } }: KeyPress): boolean =>
  key === 'Backspace' || key === 'Delete' || (text !== undefined && key !== 'Enter')

export const pastes = ({ modifiers, key }: KeyPress): boolean =>
  (modifiers.includes('Control') || modifiers.includes('Meta')) && /^v$/i.test(key.key)
