import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { MarkdownContent } from '../../../renderer/brisel/components/markdown/MarkdownContent'
import { longAnswer } from '../../../local-server/practice/scenes/report'

/** Events as they come from a fast model. */
const EVENTS_A_SECOND = 200

const holder = document.body.appendChild(document.createElement('main'))
holder.style.cssText = 'height: 100vh; overflow: auto; padding: 0 32px; background: var(--bg)'
let root = createRoot(holder)

const frame = (): Promise<unknown> => new Promise(requestAnimationFrame)
const pause = (ms: number): Promise<unknown> => new Promise((resolve) => setTimeout(resolve, ms))

function draw(text: string, complete: boolean): void {
  root.render(
    <div ref={stayAtEnd}>
      <MarkdownContent text={text} complete={complete} isAssistant />
    </div>,
  )
}

/** As the chat does while a person reads along. */
const sizes = new ResizeObserver(() => (holder.scrollTop = holder.scrollHeight))
const stayAtEnd = (answer: Element | null): (() => void) | undefined => {
  if (!answer) return undefined
  sizes.observe(answer)
  return () => sizes.unobserve(answer)
}

/** Until nothing changes any more, colours included. */
async function settled(): Promise<void> {
  let changes = 1
  const observer = new MutationObserver((records) => (changes += records.length))
  observer.observe(holder, { subtree: true, childList: true, characterData: true })
  while (changes > 0) {
    changes = 0
    await pause(500)
  }
  observer.disconnect()
}

async function clear(): Promise<void> {
  root.unmount()
  root = createRoot(holder)
  await pause(200)
}

/** One line an event, handed on once a frame however many came. */
async function stream(show: (text: string) => void): Promise<string> {
  const lines = longAnswer()
  const start = performance.now()
  let text = ''
  for (let shown = 0; shown < lines.length;) {
    await frame()
    const due = Math.floor(((performance.now() - start) / 1000) * EVENTS_A_SECOND)
    for (const line of lines.slice(shown, due)) text += `${line}\n`
    shown = Math.max(shown, due)
    show(text)
  }
  return text
}

Object.assign(window, {
  /** All of an answer in one go, laid out to its end: a stream shows every line, too. */
  async finished() {
    await clear()
    holder.classList.add('shows-all')
    const chapters = longAnswer()
      .join('\n')
      .split(/^(?=## )/m)
    root.render(chapters.map((text) => <MarkdownContent key={text} text={text} isAssistant />))
    await settled()
    holder.classList.remove('shows-all')
  },
  async streamed() {
    await clear()
    const answer = await stream((text) => draw(text, false))
    draw(answer, true)
    await settled()
  },
  /** The frames and events of a stream that nobody draws. */
  async unseen() {
    await clear()
    await stream((text) => root.render(text === ''))
    await settled()
  },
})
