import { ACTIVE_MARK, CHANGE_MARK } from './page-comparison'

export const FROM_COMPARISON = 'brisel-artifact-comparison'
export const TO_COMPARISON = 'brisel-artifact-comparison-parent'
export const HIGHLIGHT_MS = 1400

/**
 * Runs in a compared page: shows the change that the app asks for, and passes on the keys that step
 * from one to the next. Both sides know a word that the page's own scripts never see.
 */
export const comparisonNavigator = (token: string): string => `(() => {
  document.currentScript?.remove()
  const token = ${JSON.stringify(token)}
  let lit = null
  let timer = 0
  const unlight = () => {
    clearTimeout(timer)
    lit?.removeAttribute('${ACTIVE_MARK}')
    lit = null
  }
  const goTo = (index) => {
    if (!Number.isInteger(index) || index < 0) return
    unlight()
    lit = document.querySelector('[${CHANGE_MARK}="' + index + '"]')
    if (!lit) return
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    lit.scrollIntoView({ block: 'center', inline: 'nearest', behavior: isCalm ? 'auto' : 'smooth' })
    lit.setAttribute('${ACTIVE_MARK}', '')
    timer = setTimeout(unlight, ${HIGHLIGHT_MS})
  }
  addEventListener('message', ({ isTrusted, source, data }) => {
    if (!isTrusted || source !== parent || data?.source !== '${TO_COMPARISON}') return
    if (data.token === token && data.type === 'goto') goTo(data.index)
  })
  addEventListener('keydown', (event) => {
    const { isTrusted, key, altKey, metaKey, ctrlKey, shiftKey, target } = event
    const direction = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (!isTrusted || !direction || !altKey || metaKey || ctrlKey || shiftKey) return
    if (target instanceof Element && (target.isContentEditable || target.matches('input, textarea, select'))) return
    event.preventDefault()
    parent.postMessage({ source: '${FROM_COMPARISON}', token, type: 'step', direction }, '*')
  }, true)
})()`
