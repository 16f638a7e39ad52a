import { activeInDocument, activeInShadow, bodyOf, contains } from './dom.js'
import { contentOf, framedEditor, isEditable, parentOf, shadowOf, slotOf } from './dom.js'
import { isTextField } from './elements.js'
import { exampleFor, isCodeEditor } from './fields.js'
import { isSecret } from './secrets.js'

/** @import { FocusAnswer, FocusFieldAnswer } from './types' */
/** @import { PageWorld } from './world.js' */

/** The element that gets the keys, in whatever shadow root it lies. @param {Document} document */
export function focused(document) {
  let active = activeInDocument(document)
  for (;;) {
    const shadow = active && shadowOf(active)
    const deeper = shadow ? activeInShadow(shadow) : null
    if (!deeper) return active
    active = deeper
  }
}

/** A node and what it stands in, out through slots and shadow roots. @param {Node | null} node */
export function* outwards(node) {
  for (let at = node; at; at = around(at)) yield at
}

/** @param {Node} node */
const around = (node) =>
  node instanceof ShadowRoot
    ? node.host
    : (node instanceof Element && slotOf(node)) || parentOf(node)

/** @param {Document} document @param {Element} element */
function hasFocus(document, element) {
  const active = focused(document)
  if (!active) return false
  // A paragraph of an editor takes the keys while the editor has the focus.
  if (isEditable(element) && isEditable(active) && contains(active, element)) return true
  for (const node of outwards(active)) if (node === element) return true
  return false
}

/** @param {PageWorld} world @param {Document} document */
export function isFocusSecret(world, document) {
  const active = focused(document)
  return active !== null && active !== bodyOf(document) && isSecret(world, active)
}

/** @param {Document} document @param {Element | null} element */
export const isInField = (document, element) => element !== null && hasFocus(document, element)

/** @param {Element} element */
const takeFocus = (element) => {
  const editor = framedEditor(element)
  // Its own page gets the keys, and passes them on to the editor.
  if (editor) {
    editor.ownerDocument.defaultView?.focus()
    HTMLElement.prototype.focus.call(editor)
  } else if (element instanceof HTMLElement) HTMLElement.prototype.focus.call(element)
  else if (element instanceof SVGElement) element.focus()
}

/**
 * Puts the caret into a field. `select` also marks what stands there, so that it can be replaced.
 * @param {PageWorld} world @param {Document} document
 * @param {Element | null} element @param {boolean} select
 * @returns {FocusFieldAnswer}
 */
export function focusField(world, document, element, select) {
  if (!element) return { ok: false, reason: 'not_found' }
  if (isSecret(world, element)) return { ok: false, reason: 'secret' }
  const example = exampleFor(element)
  if (!isTextField(element) && !example.example) return { ok: false, reason: 'not_text' }
  takeFocus(element)
  if (!hasFocus(document, element)) return { ok: false, reason: 'unfocusable' }
  if (isCodeEditor(element)) return { ok: true, selected: false, is_code: true }
  if (example.example) return { ok: true, selected: false, ...example }
  return { ok: true, selected: select && selectText(element) }
}

/**
 * @param {PageWorld} world @param {Document} document
 * @param {Element | null} element @param {boolean} editing
 * @returns {FocusAnswer}
 */
export function focusElement(world, document, element, editing) {
  if (!element) return { ok: false, reason: 'not_found' }
  if (editing && isSecret(world, element)) return { ok: false, reason: 'secret' }
  if (!hasFocus(document, element)) takeFocus(element)
  return hasFocus(document, element) ? { ok: true } : { ok: false, reason: 'unfocusable' }
}

/** Whether there was anything to select. @param {Element} element */
function selectText(element) {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    if (element.value === '') return false
    element.select()
    return true
  }
  const editor = framedEditor(element) ?? element
  const selection = editor.ownerDocument.getSelection()
  if (!selection || !contentOf(editor)) return false
  selection.selectAllChildren(editor)
  return true
}
