/*
 * Checks which menu item a chord finds and how an item's keys are written out. One small menu,
 * with a submenu and items that have a role, an accelerator or neither, serves a table of chords,
 * where undefined stands for no match.
 */
import { expect, test } from 'vitest'
import type { MenuItem } from '../types'
import { describeKeys, findByChord } from './keys'

/**
 * The matcher compares modifiers with ===, so a modifier left out would be undefined and fail even
 * where none is wanted.
 */
const bare = { ctrl: false, meta: false, alt: false, shift: false }
const mod = process.platform === 'darwin' ? { meta: true } : { ctrl: true }
const menu: readonly MenuItem[] = [
  { kind: 'separator' },
  {
    kind: 'submenu',
    label: 'View',
    items: [
      { kind: 'item', label: 'Reload', role: 'reload' },
      { kind: 'item', label: 'Force Reload', role: 'forceReload' },
      { kind: 'item', label: 'Zoom In', role: 'zoomIn' },
    ],
  },
  { kind: 'item', label: 'Settings', accelerator: 'CmdOrCtrl+,' },
  { kind: 'item', label: 'Next', accelerator: 'Alt+F2' },
  { kind: 'item', label: 'No keys' },
]

test.each([
  ['r', 'KeyR', mod, 'Reload'],
  ['R', 'KeyR', { ...mod, shift: true }, 'Force Reload'],
  // The plus stands on different keys, some with Shift.
  ['=', 'Equal', mod, 'Zoom In'],
  ['+', 'Equal', { ...mod, shift: true }, 'Zoom In'],
  ['+', 'NumpadAdd', mod, 'Zoom In'],
  // A keyboard of another script still has the key in its place.
  ['к', 'KeyR', mod, 'Reload'],
  [',', 'Comma', mod, 'Settings'],
  ['F2', 'F2', { alt: true }, 'Next'],
  ['r', 'KeyR', {}, undefined],
  ['r', 'KeyR', { ...mod, alt: true }, undefined],
])('%s (%s) with %o finds %s', (key, code, modifiers, label) => {
  // A miss is null, and the optional chaining makes it the undefined that the last two rows
  // expect.
  expect(findByChord(menu, { ...bare, ...modifiers, key, code })?.label).toBe(label)
})

test.runIf(process.platform === 'linux')('Menus show keys as the platform writes them', () => {
  expect(describeKeys({ kind: 'item', label: '', role: 'forceReload' })).toBe('Ctrl+Shift+R')
  // Accelerators are split at each plus sign, so the key itself has to be written as the word
  // Plus.
  expect(describeKeys({ kind: 'item', label: '', accelerator: 'CmdOrCtrl+Plus' })).toBe('Ctrl++')
})
