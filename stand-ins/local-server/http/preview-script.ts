/**
 * Runs in every previewed page, ahead of the page's own scripts: tells the app when the document
 * begins, how tall it is and what goes wrong in it, and takes the app's theme.
 */
export const PREVIEW_SCRIPT = `(() => {
  if (window.parent === window) return
  const tell = (type, fields) => {
    try {
      window.parent.postMessage({ source: 'vekko-preview', type, ...fields }, '*')
    } catch {}
  }
  tell('document-start')

  const textOf = (value) => {
    if (value instanceof Error) return value.message
    if (typeof value === 'string') return value
    try {
      return JSON.stringify(value) ?? String(value)
    } catch {
      return String(value)
    }
  }
  addEventListener('error', (event) => {
    const element = event.target
    if (element instanceof Element) {
      tell('resource', { tagName: element.tagName, url: element.src || element.href || '' })
    } else {
      tell('error', { message: event.message, file: event.filename, line: event.lineno })
    }
  }, true)
  addEventListener('unhandledrejection', (event) => {
    tell('rejection', { message: textOf(event.reason), file: '', line: 0 })
  })
  addEventListener('securitypolicyviolation', (event) => {
    tell('csp', { violatedDirective: event.violatedDirective, blockedURI: event.blockedURI })
  })
  const logError = console.error
  console.error = (...values) => {
    tell('console', { message: values.map(textOf).join(' '), file: '', line: 0 })
    logError.apply(console, values)
  }

  let last = ''
  const measure = () => {
    const page = document.documentElement
    if (!page || !document.body) return
    // What the content needs is not what the frame happens to give it.
    const content = Math.ceil(
      Math.max(document.body.getBoundingClientRect().bottom + scrollY, document.body.scrollHeight),
    )
    const locked = [page, document.body].some((element) => {
      const { overflowY, height } = getComputedStyle(element)
      return overflowY === 'hidden' && parseFloat(height) <= innerHeight
    })
    const size = { height: innerHeight, content, locked }
    if (JSON.stringify(size) === last) return
    last = JSON.stringify(size)
    tell('size', size)
  }
  addEventListener('DOMContentLoaded', () => {
    new ResizeObserver(measure).observe(document.body)
    measure()
  })
  addEventListener('load', measure)
  addEventListener('resize', measure)

  addEventListener('message', (event) => {
    const { source, type, mode } = event.data ?? {}
    if (event.source !== window.parent || source !== 'vekko-preview-parent') return
    if (type === 'theme') {
      document.documentElement.dataset.theme = mode
      document.documentElement.style.colorScheme = mode
    }
  })
})()`
