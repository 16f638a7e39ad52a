/*
 * Writes out the keys of a menu item and finds the item that a pressed chord stands for. Both ways
 * start from the same split of an accelerator into parts, and both use the same tests for
 * modifiers, so what a menu shows is also what it answers to. An item's own accelerator goes
 * before the usual keys of its role.
 */
import type { Chord } from '../host-page/calls'
import type { MenuItem, MenuRole } from '../types'

const onMac = process.platform === 'darwin'

/** The usual keys of each role. Those that edit text work by themselves and stand here to be shown. */
const roleKeys: Readonly<Partial<Record<MenuRole, string>>> = {
  undo: 'CmdOrCtrl+Z',
  redo: onMac ? 'Shift+Cmd+Z' : 'Ctrl+Y',
  cut: 'CmdOrCtrl+X',
  copy: 'CmdOrCtrl+C',
  paste: 'CmdOrCtrl+V',
  selectAll: 'CmdOrCtrl+A',
  reload: 'CmdOrCtrl+R',
  forceReload: 'CmdOrCtrl+Shift+R',
  toggleDevTools: onMac ? 'Alt+Cmd+I' : 'Ctrl+Shift+I',
  zoomIn: 'CmdOrCtrl+Plus',
  zoomOut: 'CmdOrCtrl+-',
  resetZoom: 'CmdOrCtrl+0',
  togglefullscreen: onMac ? 'Ctrl+Cmd+F' : 'F11',
  minimize: 'CmdOrCtrl+M',
  close: 'CmdOrCtrl+W',
  quit: 'CmdOrCtrl+Q',
  hide: 'Cmd+H',
  hideOthers: 'Alt+Cmd+H',
}

export type Command = Extract<MenuItem, { readonly kind: 'item' }>

/**
 * 'CmdOrCtrl+,' gives 'CmdOrCtrl' and ','. An item with no keys gives an empty list, which is
 * shown as nothing and matches no chord.
 */
const partsOf = (item: Command): readonly string[] =>
  (item.accelerator ?? (item.role ? (roleKeys[item.role] ?? '') : '')).split('+').filter(Boolean)

const isCommand = (part: string) =>
  /^(Cmd|Command|Meta|Super)$/i.test(part) ||
  (onMac && /^(CmdOrCtrl|CommandOrControl)$/i.test(part))
const isControl = (part: string) =>
  /^(Ctrl|Control)$/i.test(part) || (!onMac && /^(CmdOrCtrl|CommandOrControl)$/i.test(part))
const isAlt = (part: string) => /^(Alt|Option)$/i.test(part)
const isShift = (part: string) => /^Shift$/i.test(part)

/** How a menu shows the keys of an item. */
export function describeKeys(item: Command): string {
  const parts = partsOf(item).map((part) => {
    if (isCommand(part)) return onMac ? '⌘' : 'Super'
    if (isControl(part)) return onMac ? '⌃' : 'Ctrl'
    if (isAlt(part)) return onMac ? '⌥' : 'Alt'
    if (isShift(part)) return onMac ? '⇧' : 'Shift'
    return part === 'Plus' ? '+' : part
  })
  return parts.join(onMac ? '' : '+')
}

/** The item that a chord stands for, at any depth. */
export function findByChord(items: readonly MenuItem[], chord: Chord): Command | null {
  // The first match in menu order wins, and a submenu is searched to its end before the items
  // after it. Disabled items are found too; it's for the caller to refuse them.
  for (const item of items) {
    const found =
      item.kind === 'submenu'
        ? findByChord(item.items, chord)
        : item.kind === 'item' && matches(partsOf(item), chord)
          ? item
          : null
    if (found) return found
  }
  return null
}

/**
 * The last part is the key and those before it are modifiers. Modifiers must agree exactly:
 * Ctrl+Alt+R doesn't find Ctrl+R.
 */
function matches(parts: readonly string[], { key, code, ctrl, meta, alt, shift }: Chord): boolean {
  const wanted = parts.at(-1)?.toLowerCase()
  if (wanted === undefined) return false
  const isPlus = wanted === 'plus'
  // The key counts by what it writes or by its place: KeyR becomes r and Digit0 becomes 0.
  const names = [key, code.replace(/^(Key|Digit|Numpad)/, '')].map((name) => name.toLowerCase())
  // For Plus the equals sign will do as well, and Shift isn't compared, since layouts differ in
  // whether the plus needs it.
  return (
    (isPlus ? key === '+' || key === '=' : names.includes(wanted)) &&
    ctrl === parts.some(isControl) &&
    meta === parts.some(isCommand) &&
    alt === parts.some(isAlt) &&
    (isPlus || shift === parts.some(isShift))
  )
}
