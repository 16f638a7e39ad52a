import { optionLabel, optionLabels } from './elements.js'
import { isSecret } from './secrets.js'

/** @import { SelectAnswer } from './types' */
/** @import { PageWorld } from './world.js' */

const MAX_WANTED = 500

/**
 * Chooses in a list by value or by what people read there.
 * @param {PageWorld} world @param {Element | null} list @param {readonly string[]} values
 * @returns {SelectAnswer}
 */
export function selectOptions(world, list, values) {
  if (!list) return { ok: false, reason: 'not_found' }
  if (isSecret(world, list)) return { ok: false, reason: 'secret' }
  if (!(list instanceof HTMLSelectElement)) return { ok: false, reason: 'not_select' }
  if (!list.multiple && values.length > 1) return { ok: false, reason: 'single' }

  const options = [...list.options]
  const found = values.flatMap((value) => optionFor(options, value) ?? [])
  if (found.length < values.length)
    return { ok: false, reason: 'no_option', options: optionLabels(list) }
  for (const option of options) option.selected = found.includes(option)
  list.dispatchEvent(new Event('input', { bubbles: true, composed: true }))
  list.dispatchEvent(new Event('change', { bubbles: true }))
  return { ok: true, chosen: found.map((option) => optionLabel(option, MAX_WANTED)) }
}

/** @param {readonly HTMLOptionElement[]} options @param {string} wanted */
function optionFor(options, wanted) {
  const label = (/** @type {HTMLOptionElement} */ option) => optionLabel(option, MAX_WANTED)
  return (
    options.find((option) => option.value === wanted || label(option) === wanted) ??
    options.find((option) => label(option).toLowerCase() === wanted.toLowerCase())
  )
}
