import { attributeOf, clean, contentOf, framedEditor } from './dom.js'
import { isEditable, matches, tagOf } from './dom.js'
import { isPasswordInput, isSecret } from './secrets.js'
import { slottedText, textOf, wordsOf } from './text.js'

/** @import { PageElement } from '../../../shared/browser/page' */
/** @import { PageWorld } from './world.js' */

const INTERACTIVE_ROLES = new Set(
  (
    'button link checkbox radio switch tab menuitem menuitemcheckbox menuitemradio option combobox ' +
    'listbox textbox searchbox slider spinbutton treeitem'
  ).split(' '),
)
const NOT_TEXT_INPUTS = /^(?:button|checkbox|color|file|hidden|image|radio|range|reset|submit)$/
/** Fields that tell by a hint what they are for. */
const HINTED_ROLES = /^(?:textbox|searchbox|combobox|listbox|spinbutton)$/
const SWITCHES = /^(?:checkbox|radio|switch)$/

const MAX_NAME = 120
const MAX_VALUE = 200
const MAX_OPTIONS = 50

/** @param {Element} element */
const inputType = (element) => (attributeOf(element, 'type') || 'text').toLowerCase()

/** @param {Element} element */
const hasEditorAttribute = (element) =>
  /^(?:|true|plaintext-only)$/i.test(attributeOf(element, 'contenteditable') ?? 'none')

/** @param {Element} element */
export const isDisabled = (element) =>
  matches(element, ':disabled') || attributeOf(element, 'aria-disabled') === 'true'

/** Whether text can be typed there. @param {Element} element */
export const isTextField = (element) =>
  tagOf(element) === 'textarea' ||
  (tagOf(element) === 'input' && !NOT_TEXT_INPUTS.test(inputType(element))) ||
  isEditable(element) ||
  framedEditor(element) !== null

/** Of no address: some write a sign behind the hash, so that the page doesn't jump. */
const NOWHERE = /^\s*(?:$|about:blank|javascript:)|#(?:null|void|(?:(?!#)[\p{P}\p{S}\s0])*)$/iu
const ACTS_INSTEAD =
  '[data-method]:not([data-method=get i]), [data-turbo-method]:not([data-turbo-method=get i]), ' +
  '[hx-post], [hx-put], [hx-patch], [hx-delete], [onclick*="return false"]'

/** What an element is to somebody who uses the page. Null for what nobody acts on. @param {Element} element */
export function roleOf(element) {
  const stated = attributeOf(element, 'role')?.trim().split(/\s+/)[0]?.toLowerCase()
  if (stated !== undefined && INTERACTIVE_ROLES.has(stated)) return stated
  switch (tagOf(element)) {
    case 'a': {
      const href = attributeOf(element, 'href')
      if (href === null) break
      // One that leads nowhere, or sends a form, is a button in disguise.
      return NOWHERE.test(href) || matches(element, ACTS_INSTEAD) ? 'clickable' : 'link'
    }
    case 'button':
    case 'summary':
      return 'button'
    case 'select':
      return element instanceof HTMLSelectElement && element.multiple ? 'listbox' : 'combobox'
    case 'textarea':
      return 'textbox'
    case 'iframe':
      return 'clickable'
    case 'input':
      return inputRole(inputType(element))
  }
  if (hasEditorAttribute(element)) return 'textbox'
  const tabIndex = attributeOf(element, 'tabindex')
  const isClickable =
    attributeOf(element, 'onclick') !== null || (tabIndex !== null && tabIndex.trim() !== '-1')
  return isClickable ? 'clickable' : null
}

/** @param {string} type */
function inputRole(type) {
  switch (type) {
    case 'hidden':
      return null
    case 'checkbox':
    case 'radio':
      return type
    case 'button':
    case 'submit':
    case 'reset':
    case 'image':
    case 'file':
      return 'button'
    case 'range':
      return 'slider'
    case 'search':
      return 'searchbox'
    case 'number':
      return 'spinbutton'
    default:
      return 'textbox'
  }
}

/**
 * What people would call an element.
 * @param {PageWorld} world @param {Document} document @param {Element} element @param {string} role
 */
function nameOf(world, document, element, role) {
  const label =
    clean(attributeOf(element, 'aria-label'), MAX_NAME) ||
    clean(labelledBy(world, document, element), MAX_NAME) ||
    clean(ownLabels(world, document, element), MAX_NAME)
  if (label) return label
  const title = attributeOf(element, 'title')
  const placeholder = attributeOf(element, 'placeholder')
  if (tagOf(element) === 'iframe')
    return clean(title || attributeOf(element, 'name') || 'frame', MAX_NAME)
  if (element instanceof HTMLInputElement && /^(?:button|submit|reset)$/.test(inputType(element)))
    return clean(element.value || inputType(element), MAX_NAME)
  const picture = clean(attributeOf(element, 'alt') || '', MAX_NAME)
  if (tagOf(element) === 'input' && inputType(element) === 'image')
    return picture || clean(title, MAX_NAME) || 'submit'
  const hint = HINTED_ROLES.test(role) && (placeholder || title || attributeOf(element, 'name'))
  return (
    clean(hint || '', MAX_NAME) ||
    clean(textOf(world, element), MAX_NAME) ||
    clean(slottedText(world, element), MAX_NAME) ||
    picture ||
    clean(pictureText(element) || title || placeholder, MAX_NAME)
  )
}

/** @param {Element} element */
function pictureText(element) {
  const picture = Element.prototype.querySelector.call(element, 'img[alt]:not([alt=""])')
  return picture && attributeOf(picture, 'alt')
}

/** @param {PageWorld} world @param {Document} document @param {Element} element */
function labelledBy(world, document, element) {
  const ids = attributeOf(element, 'aria-labelledby')?.trim().split(/\s+/) ?? []
  const root = Node.prototype.getRootNode.call(element)
  return ids
    .map((id) =>
      root instanceof ShadowRoot
        ? root.getElementById(id)
        : Document.prototype.getElementById.call(document, id),
    )
    .map((label) => (label ? wordsOf(world, document, label) : ''))
    .join(' ')
}

/**
 * A label's own words: one that wraps a list doesn't name it after all that the list holds.
 * @param {PageWorld} world @param {Document} document @param {Element} element
 */
function ownLabels(world, document, element) {
  if (!matches(element, 'button, input, meter, output, progress, select, textarea')) return ''
  const { labels } = /** @type {HTMLInputElement} */ (element)
  const root = Node.prototype.getRootNode.call(element)
  // A component's switch goes by the label around the component.
  const outer = root instanceof ShadowRoot && Element.prototype.closest.call(root.host, 'label')
  return [...(labels ?? []), ...(outer ? [outer] : [])]
    .map((label) => wordsOf(world, document, label, element) + slottedText(world, label))
    .join(' ')
}

/** An element keeps its first number. @param {PageWorld} world @param {Element} element */
export function idOf(world, element) {
  const known = world.byElement.get(element)
  if (known !== undefined) return known
  const id = world.next++
  world.ids.set(id, element)
  world.byElement.set(element, id)
  return id
}

/**
 * An element as the agent reads it.
 * @param {PageWorld} world @param {Document} document
 * @param {{ readonly element: Element, readonly role: string, readonly id: number }} listed
 * @returns {PageElement}
 */
export function describe(world, document, { element, role, id }) {
  return {
    id,
    role,
    name: nameOf(world, document, element, role),
    ...valueOf(world, element, role),
    ...(SWITCHES.test(role) ? { checked: isChecked(element) } : {}),
    ...(isDisabled(element) ? { disabled: true } : {}),
  }
}

/**
 * @param {PageWorld} world @param {Element} element @param {string} role
 * @returns {Pick<PageElement, 'value_hidden' | 'type' | 'value' | 'options'>}
 */
function valueOf(world, element, role) {
  if (isSecret(world, element))
    return { value_hidden: true, ...(isPasswordInput(element) ? { type: 'password' } : {}) }
  if (element instanceof HTMLSelectElement) {
    const chosen = [...element.selectedOptions].map((option) => option.label || option.text)
    return { value: clean(chosen.join(', '), MAX_VALUE), options: optionLabels(element) }
  }
  const value = textValue(element, role)
  return value ? { value } : {}
}

/** @param {Element} element @param {string} role */
function textValue(element, role) {
  if (element instanceof HTMLTextAreaElement) return element.value.slice(0, MAX_VALUE)
  if (element instanceof HTMLInputElement)
    return /^(?:button|checkbox|radio)$/.test(role) ? '' : element.value.slice(0, MAX_VALUE)
  const editor = hasEditorAttribute(element) ? element : framedEditor(element)
  return editor ? clean(contentOf(editor), MAX_VALUE) : ''
}

/** @param {HTMLOptionElement} option @param {number} [most] */
export const optionLabel = (option, most = MAX_NAME) => clean(option.label || option.text, most)

/** @param {HTMLSelectElement} list */
export const optionLabels = (list) =>
  [...list.options].slice(0, MAX_OPTIONS).map((option) => optionLabel(option))

/** @param {Element} element */
function isChecked(element) {
  const stated = attributeOf(element, 'aria-checked')
  return stated === null
    ? element instanceof HTMLInputElement && element.checked
    : stated === 'true'
}
