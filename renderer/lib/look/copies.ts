import { onEvent } from '../page/on-event'
import './copies.css'

/**
 * The browser copies words with the colours that they have in this window. Most are put on white
 * paper: they are black while it reads them, and nobody sees that.
 */
export function watchCopies(): () => void {
  const { dataset } = document.documentElement
  const restore = () => {
    // Where colours change slowly, they must be back before that counts again.
    dataset['copying'] = 'done'
    document.body.getBoundingClientRect()
    delete dataset['copying']
  }
  const onCopy = ({ defaultPrevented, target }: ClipboardEvent) => {
    // Fields have no looks to copy.
    if (defaultPrevented || (target instanceof Element && target.matches('input, textarea'))) return
    dataset['copying'] = 'now'
    requestAnimationFrame(restore)
  }
  return onEvent(window, 'copy', onCopy)
}
