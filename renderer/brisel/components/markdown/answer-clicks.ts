import { sharedTranslator } from '../../../lib/i18n'
import { copyTextToClipboard } from './clipboard'

const CONFIRMED_MS = 1200
const confirmations = new WeakMap<Element, ReturnType<typeof setTimeout>>()

/** Says on the button that it is done, and takes it back a moment later. */
export function confirmOn(button: Element, done: string, atRest: string): void {
  const label = button.querySelector('.vekko-code-block-copy-label')
  const say = (text: string): void => {
    if (label) label.textContent = text
  }
  clearTimeout(confirmations.get(button))
  button.classList.add('is-copied')
  say(done)
  const restore = (): void => {
    button.classList.remove('is-copied')
    say(atRest)
  }
  confirmations.set(button, setTimeout(restore, CONFIRMED_MS))
}

async function copyCode(button: Element): Promise<void> {
  const code = button.closest('.vekko-code-block')?.querySelector('pre > code')
  if (!code) return
  const text = code.getAttribute('data-source') ?? code.textContent
  const t = sharedTranslator('chat')
  if (await copyTextToClipboard(text)) confirmOn(button, t('markdown.copied'), t('markdown.copy'))
}

/** Handles the buttons of all blocks of an answer: one listener, however many there are. */
export function answerClicks(answer: Element | null): (() => void) | undefined {
  if (!answer) return undefined
  const handle = ({ target }: Event): void => {
    const button = target instanceof Element ? target.closest('[data-copy-code]') : null
    if (button && answer.contains(button)) void copyCode(button)
  }
  answer.addEventListener('click', handle)
  return () => answer.removeEventListener('click', handle)
}
