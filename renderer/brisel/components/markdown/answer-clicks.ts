/*
 * Answers clicks on the buttons and drawn links of an answer through one listener on its root. A
 * click is matched against a table of selectors, and the action found copies code, exports a chart
 * or opens a link. Copying and exporting confirm on the button only after they succeeded; the
 * timers for taking that back are shared by all answers.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { saveBlobAs } from '../../state/auth-files'
import { exportBlockPng } from './charts/export-png'
import { copyTextToClipboard } from '../common/clipboard'
import { copyOnceMade } from '../common/copy-once-made'
import { openSafeLink } from './links'

const SCOPE = 'renderer.brisel.components.markdown.MarkdownContent'
const CONFIRMED_MS = 1200
/**
 * Keyed weakly by button, so an entry does not keep a removed button in memory.
 */
const confirmations = new WeakMap<Element, ReturnType<typeof setTimeout>>()

/** Says on the button that it is done, and takes it back a moment later. */
function confirmOn(button: Element, done: string, atRest: string): void {
  const label = button.querySelector('.vekko-code-block-copy-label')
  const say = (text: string, isNews: boolean): void => {
    if (!label) return
    // A label that always speaks is read out whenever the page comes back from behind a dialog.
    label.ariaLive = isNews ? 'polite' : 'off'
    label.textContent = text
  }
  // A second click starts the time anew. With clicks at 0 and 1000 ms, the first timer would
  // otherwise end the second confirmation at 1200 ms instead of 2200.
  clearTimeout(confirmations.get(button))
  button.classList.add('is-copied')
  say(done, true)
  const restore = (): void => {
    button.classList.remove('is-copied')
    say(atRest, false)
  }
  confirmations.set(button, setTimeout(restore, CONFIRMED_MS))
}

async function copyCode(button: Element): Promise<void> {
  const code = button.closest('.vekko-code-block')?.querySelector('pre > code')
  if (!code) return
  // The source kept on the element wins over the text shown, even when it is empty.
  const text = code.getAttribute('data-source') ?? code.textContent
  const t = sharedTranslator('chat')
  if (await copyTextToClipboard(text)) confirmOn(button, t('markdown.copied'), t('markdown.copy'))
}

async function exportChart(button: Element): Promise<void> {
  const block = button.closest('[data-chart-block]')
  if (!block) return
  const label = button.getAttribute('aria-label') ?? ''
  try {
    // Not awaited here: copying is handed the promise itself, while only the download waits for
    // the finished picture.
    const picture = exportBlockPng(block)
    if (button.getAttribute('data-chart-action') === 'download-png') {
      const isDiagram = block.getAttribute('data-chart-block') === 'mermaid'
      const isSaved = saveBlobAs(await picture, isDiagram ? 'diagram.png' : 'chart.png')
      if (isSaved) confirmOn(button, label, label)
    } else if (await copyOnceMade('image/png', picture)) {
      confirmOn(button, sharedTranslator('chat')('markdown.copied'), label)
    }
  } catch (error) {
    diagnostic(SCOPE, 'ERROR', 'chart_export_error', error)
  }
}

/** A link in a drawing is a link of the answer like any other. */
function openDrawnLink(link: Element, event: Event): void {
  event.preventDefault()
  openSafeLink(link.getAttribute('href') ?? link.getAttribute('xlink:href'))
}

/**
 * The order counts: the first selector that matches takes the click, and no other action runs.
 */
const ACTIONS: readonly (readonly [string, (found: Element, event: Event) => unknown])[] = [
  ['[data-chart-action]', exportChart],
  ['[data-copy-code]', copyCode],
  ['.vekko-mermaid-svg a', openDrawnLink],
]

/** Handles the buttons of all blocks of an answer: one listener, however many there are. */
export function answerClicks(answer: Element | null): (() => void) | undefined {
  // Serves as a ref, so the function returned is the cleanup that React runs when the element
  // goes.
  if (!answer) return undefined
  const handle = (event: Event): void => {
    const { target } = event
    if (!(target instanceof Element)) return
    for (const [selector, act] of ACTIONS) {
      const found = target.closest(selector)
      // The target may be a label within the button, so the search climbs; it can climb past the
      // answer too, and such a match is passed over.
      if (found && answer.contains(found)) return void act(found, event)
    }
  }
  return onEvent(answer, 'click', handle)
}
