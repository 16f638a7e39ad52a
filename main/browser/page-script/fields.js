import { clean, shownTextOf } from './dom.js'
import { describe, idOf, roleOf } from './elements.js'
import { isSecret } from './secrets.js'

/** @import { WrongField } from './types' */
/** @import { PageWorld } from './world.js' */

/** Fields that people fill part by part, in an order that depends on their language. */
const WHOLE_VALUES = new Map([
  ['date', '2027-03-31'],
  ['datetime-local', '2027-03-31T14:30'],
  ['time', '14:30'],
  ['month', '2027-03'],
  ['week', '2027-W13'],
  ['range', '50'],
  ['color', '#3366cc'],
])
/** These take anything, and make a value of their own of it. */
const MISTAKES = new Map([
  ['range', /[^\d.-]|^$/],
  ['color', /^(?!#[\da-f]{6}$)/i],
])
const MOST_WRONG = 5
const LONGEST_REASON = 200

/** @param {Element | null} element @returns {{ readonly example?: string }} */
export function exampleFor(element) {
  const example = element instanceof HTMLInputElement && WHOLE_VALUES.get(element.type)
  return example ? { example } : {}
}

/** They draw their text themselves, and take the keys in a field that holds a part of it at most. */
const CODE_EDITORS = '.monaco-editor, .CodeMirror, .cm-editor, .ace_editor'

/** @param {Element} element */
export const isCodeEditor = (element) =>
  Element.prototype.closest.call(element, CODE_EDITORS) !== null

/** Keys would have their lines indented, and their brackets closed. @param {Element} element @param {string} text */
function pasteInto(element, text) {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const paste = { clipboardData, bubbles: true, cancelable: true, composed: true }
  return !element.dispatchEvent(new ClipboardEvent('paste', paste))
}

/** Whether the field has taken it. @param {Element | null} element @param {string} text */
export function fillWhole(element, text) {
  if (element && isCodeEditor(element)) return pasteInto(element, text)
  if (!(element instanceof HTMLInputElement) || element.readOnly) return false
  if (MISTAKES.get(element.type)?.test(text.trim())) return false
  const before = element.value
  element.value = text.trim().replace(' ', 'T')
  if (element.value === '' && text.trim() !== '') {
    element.value = before
    return false
  }
  element.dispatchEvent(new Event('input', { bubbles: true, composed: true }))
  element.dispatchEvent(new Event('change', { bubbles: true }))
  return true
}

/**
 * @param {PageWorld} world @param {Element | null} element
 * @returns {{ readonly text: string | null, readonly hasLines: boolean }}
 */
export function writtenIn(world, element) {
  if (!element || isSecret(world, element)) return { text: null, hasLines: false }
  if (element instanceof HTMLInputElement) return { text: element.value, hasLines: false }
  const text = element instanceof HTMLTextAreaElement ? element.value : shownTextOf(element)
  // Some editors take the keys in a field that they empty at once.
  return { text: text.trim() === '' ? null : text, hasLines: true }
}

/** @param {Document} document @param {PageWorld} world @returns {readonly WrongField[]} */
export function heldBack(document, world) {
  if (!world.wrong) {
    const wrong = new Set()
    world.wrong = wrong
    Document.prototype.addEventListener.call(
      document,
      'invalid',
      ({ target }) => target instanceof Element && wrong.add(target),
      true,
    )
  }
  const fields = [...world.wrong].slice(0, MOST_WRONG)
  world.wrong.clear()
  return fields.map((element) => {
    const id = idOf(world, element)
    const { name } = describe(world, document, { element, role: roleOf(element) ?? 'textbox', id })
    const why = 'validationMessage' in element ? String(element.validationMessage) : ''
    return { id, name, why: isSecret(world, element) ? '' : clean(why, LONGEST_REASON) }
  })
}
