import { attributeOf, elementsIn, shadowOf, tagOf } from './dom.js'

/** @import { PageWorld } from './world.js' */

const SECRET_WORD = /^(?:current-password|new-password|one-time-code|cc-[a-z-]+)$/

/** @param {string | null} autocomplete */
const isSecretHint = (autocomplete) =>
  (autocomplete ?? '')
    .toLowerCase()
    .split(/\s+/)
    .some((word) => SECRET_WORD.test(word))

/** @param {Element} element */
export const isPasswordInput = (element) =>
  tagOf(element) === 'input' && attributeOf(element, 'type')?.toLowerCase() === 'password'

/** Whether only the person may read and fill a field. @param {PageWorld} world @param {Element} element */
export function isSecret(world, element) {
  if (world.secret.has(element)) return true
  if (!isPasswordInput(element) && !isSecretHint(attributeOf(element, 'autocomplete'))) return false
  world.secret.add(element)
  return true
}

/**
 * Remembers the secret fields of a document as they come, before a page can make them ordinary ones.
 * @param {PageWorld} world @param {Document} document
 */
export function watchSecrets(world, document) {
  world.observer ??= new MutationObserver((changes) => {
    for (const change of changes) noteChange(world, document, change)
  })
  watchRoot(world, document)
  markSecrets(world, document, document)
}

/** @param {PageWorld} world @param {Document} document @param {MutationRecord} change */
function noteChange(world, document, { target, addedNodes, attributeName, oldValue }) {
  for (const added of addedNodes) markSecrets(world, document, added)
  if (attributeName === null || !(target instanceof Element)) return
  const wasSecret =
    attributeName === 'type' ? oldValue?.toLowerCase() === 'password' : isSecretHint(oldValue)
  if (wasSecret) world.secret.add(target)
  else isSecret(world, target)
}

/** @param {PageWorld} world @param {Document} document @param {Node} node */
function markSecrets(world, document, node) {
  if (node instanceof Element) {
    isSecret(world, node)
    const shadow = shadowOf(node)
    if (shadow) {
      watchRoot(world, shadow)
      markSecrets(world, document, shadow)
    }
  }
  for (const element of elementsIn(document, node)) {
    isSecret(world, element)
    const shadow = shadowOf(element)
    if (shadow) watchRoot(world, shadow)
  }
}

/** A component may get its shadow root long after it came. @param {PageWorld} world @param {Node} root */
export function watchRoot(world, root) {
  if (!world.observer || world.watched.has(root)) return
  world.watched.add(root)
  world.observer.observe(root, {
    subtree: true,
    childList: true,
    attributeFilter: ['type', 'autocomplete'],
    attributeOldValue: true,
  })
}
