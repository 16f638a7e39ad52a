/** What somebody presses a page to have: its frame may neither save nor copy anything. */
import type { Tell } from './tell'

const isFile = ({ download, href }: HTMLAnchorElement): boolean =>
  download !== '' && /^(?:blob|data):/.test(href)

/** The app saves what a page has made, such as a drawing or a table. */
export function saveByApp(tell: Tell): void {
  const save = async ({ href, download: name }: HTMLAnchorElement) => {
    // Its address often goes at once: it is asked for before that.
    const content = await fetch(href)
    tell('save', { name, file: await content.blob() })
  }
  addEventListener('click', (event) => {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement)
    if (!link || event.defaultPrevented || !isFile(link)) return
    event.preventDefault()
    void save(link)
  })
  // Most of these links are never put into the page, where a press could be heard.
  const isAway = (link: HTMLAnchorElement) => !link.isConnected && isFile(link)
  const links = HTMLAnchorElement.prototype
  links.click = function () {
    if (isAway(this)) void save(this)
    else HTMLElement.prototype.click.call(this)
  }
  links.dispatchEvent = function (event) {
    if (event.type !== 'click' || !isAway(this)) {
      return EventTarget.prototype.dispatchEvent.call(this, event)
    }
    void save(this)
    return true
  }
}

/** Copies as pages did before they had to ask, which only those with an origin can. */
export function copyWithoutAsking(): void {
  const writeText = async (text: string) => {
    const field = document.createElement('textarea')
    field.value = text
    field.style.cssText = 'position: fixed; top: 0; opacity: 0'
    const before = document.activeElement
    document.body.append(field)
    field.select()
    const isCopied = document.execCommand('copy')
    field.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    if (!isCopied) throw new DOMException('Nobody pressed anything.', 'NotAllowedError')
  }
  Object.defineProperty(navigator, 'clipboard', { value: { writeText } })
}
