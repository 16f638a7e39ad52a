import { attributeOf, bodyOf, boxOf, clean, elementsIn } from './dom.js'
import { labelledControlOf, matches, shadowOf } from './dom.js'
import { describe, roleOf } from './elements.js'
import { focused, outwards } from './focus.js'
import { isFrame, topAt } from './reach.js'
import { readableText } from './text.js'

/** @import { AimedAt } from '../../../shared/browser/page' */
/** @import { PageWorld } from './world.js' */

/** More is no longer what a button says. */
const LONGEST_BUTTON = 60
const SENDS = 'button:not([type=button]):not([type=reset]), input[type=submit], input[type=image]'

/**
 * What a step would act on, in the page's words.
 * @param {Document} document @param {PageWorld} world
 * @param {Element | { readonly x: number, readonly y: number } | null} target null for what has the focus
 * @returns {AimedAt | null}
 */
export function aimedAt(document, world, target) {
  if (target instanceof Element) return asAim(document, world, target)
  const found = elementAt(document, target)
  if (!found) return null
  const control = controlAround(document, world, found)
  return control ?? (target && wordsAround(document, world, found))
}

/**
 * @param {Document} document
 * @param {{ readonly x: number, readonly y: number } | null} point null for what has the focus
 */
export function elementAt(document, point) {
  if (point) return topAt(document, point.x, point.y)
  const active = focused(document)
  return active === bodyOf(document) ? null : active
}

/** @param {Document} document @param {PageWorld} world @param {Element} element @param {string} [role] */
function asAim(document, world, element, role = roleOf(element) ?? 'clickable') {
  const { name, value } = describe(world, document, { element, role, id: 0 })
  const isAssent = name.length <= LONGEST_BUTTON && ASSENTS.test(name)
  const question = isAssent ? questionAround(world, element) : ''
  // Without a word it is one of a gallery's arrows more often than a button.
  const isArrow = role === 'clickable' && name === '' && matches(element, 'a[href]')
  return {
    role: isArrow ? 'link' : role,
    name,
    ...(value === undefined ? {} : { value }),
    ...(question === '' ? {} : { question }),
    ...(onlyShows(element, name) ? { only_shows: /** @type {const} */ (true) } : {}),
    ...(isFrame(element) ? { is_frame: /** @type {const} */ (true) } : {}),
    ...(sendsForm(element) ? { sends_form: /** @type {const} */ (true) } : {}),
  }
}

/** Such a button leaves it to what stands around it to say what it does. */
const ASSENTS =
  /^(?:ok(?:ay)?|yes|ja|sí|si|sim|oui|sì|continue|proceed|weiter|fortfahren|continuar|continuer|continua|はい|続行|네|예|계속|是的?|好的?|继续|accept|i accept|agree|i agree|akzeptieren|zustimmen|aceptar|aceitar|accepter|accett[ao]|同意する|동의|수락|同意|接受)(?!\p{L})/iu
const DIALOGS = 'dialog, [role=dialog], [role=alertdialog]'
const LONGEST_QUESTION = 300

/** @param {PageWorld} world @param {Element} element */
function questionAround(world, element) {
  for (const node of outwards(element)) {
    if (!(node instanceof Element)) continue
    const words = clean(readableText(world, node), LONGEST_QUESTION + 1)
    if (words.length > LONGEST_QUESTION) return ''
    if (/[?？]/.test(words) || matches(node, DIALOGS)) return words
  }
  return ''
}

const OPENS =
  'summary, [aria-expanded=true], [aria-expanded=false], [aria-haspopup]:not([aria-haspopup=false]), input[type=file]'
/** How far from a dialog's corner the icon lies that closes it, in pixels. */
const CORNER = 48

/** Whether pressing it only opens or closes something in the page. @param {Element} element @param {string} name */
function onlyShows(element, name) {
  if (matches(element, OPENS)) return true
  const dialog = name === '' && Element.prototype.closest.call(element, DIALOGS)
  if (!dialog) return false
  const [icon, around] = [boxOf(element), boxOf(dialog)]
  const [x, y] = [icon.x + icon.width / 2, icon.y + icon.height / 2]
  return y - around.top < CORNER && Math.min(x - around.left, around.right - x) < CORNER
}

/** @param {Document} document @param {PageWorld} world @param {Element} top */
function controlAround(document, world, top) {
  for (const node of outwards(top)) {
    if (!(node instanceof Element)) continue
    const element = (node instanceof HTMLLabelElement && labelledControlOf(node)) || node
    if (isFrame(element) || roleOf(element) !== null) return asAim(document, world, element)
  }
  return null
}

/**
 * Scripts make buttons of whatever they like. What belongs to one is drawn in one piece, or shows the same hand.
 * @param {Document} document @param {PageWorld} world @param {Element} top
 */
function wordsAround(document, world, top) {
  let whole = top
  for (const node of outwards(top)) {
    if (!(node instanceof Element) || node === top) continue
    const isPart = isPressable(node) || getComputedStyle(whole).display.startsWith('inline')
    if (!isPart || readableText(world, node).trim().length > LONGEST_BUTTON) break
    whole = node
  }
  return asAim(document, world, whole, isPressable(top) ? 'clickable' : 'text')
}

/** @param {Element} element */
const isPressable = (element) => getComputedStyle(element).cursor === 'pointer'

/**
 * Whether a script has made something to press or drag of what is no control: people see it by the hand.
 * @param {Document} document @param {Element} element
 */
export function isMadeControl(document, element) {
  if (attributeOf(element, 'draggable') === 'true') return true
  if (!isPressable(element) || element instanceof HTMLLabelElement) return false
  const around = [...outwards(element)].find((node) => node instanceof Element && node !== element)
  if (around instanceof Element && isPressable(around)) return false
  const parts = [element, shadowOf(element)].flatMap((root) =>
    root ? [...elementsIn(document, root)] : [],
  )
  return !parts.some((part) => roleOf(part) !== null)
}

/** As far as can be told from outside its scripts. @param {Element} element */
function sendsForm(element) {
  const form = element instanceof HTMLSelectElement ? element.form : null
  if (!form || attributeOf(form, 'method')?.toLowerCase() !== 'post') return false
  const hasButton = Element.prototype.querySelector.call(form, SENDS) !== null
  return !hasButton || attributeOf(element, 'onchange') !== null
}
