/*
 * Offers four measurements of ChatView on a made conversation of 500 exchanges: opening it,
 * showing the same elements as plain markup, scrolling up through it, and drawing an answer that
 * grows. They share one holder and one root, and each begins with clear(), so they have to run one
 * after another. Opening is timed up to a drawn frame, while a growing answer is timed for the
 * synchronous rendering alone.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import type { DisplayMessage, TaskRecord } from '../../../renderer/brisel/lib/turn/types'
import { ChatView } from '../../../renderer/brisel/views/chat/ChatView'

const EXCHANGES = 500
const WORDS = 100
const AT = 1_767_000_000_000
/** Rows may come after the first screen; until they are there nothing is compared. */
const QUIET_MS = 600

/**
 * Answers vary by number: every fourth has a table and every seventh a block of code, so 28 has
 * both and 5 has neither.
 */
const answer = (at: number): string =>
  [
    `Churn rose on **one plan** only in week ${at}. Team lost \`${at % 9}.1 %\` of its customers.`,
    `- Of 45 notes, 31 name the *minimum*.\n- Nine name the price.\n- Week ${at} had no others.`,
    ...(at % 4 === 0
      ? [`| Plan | Before | July |\n|---|---|---|\n| Solo | 3.0 | 3.1 |\n| Team | ${at} | 4.1 |`]
      : []),
    ...(at % 7 === 0
      ? [`\`\`\`python\nrate = july.groupby("plan_${at}").sum()\nprint(rate)\n\`\`\``]
      : []),
    'The rest stayed within its usual range.',
  ].join('\n\n')

const exchange = (_: unknown, at: number): readonly DisplayMessage[] => [
  { id: `q${at}`, role: 'user', content: `Which plans lose customers in week ${at}?` },
  {
    id: `a${at}`,
    role: 'assistant',
    content: answer(at),
    createdAt: AT + at * 60_000,
    startedAt: AT,
    endedAt: AT + 12_000,
    steps: ['Read the exports', 'Count by plan'].map((label, step) => ({
      id: `s${at}-${step}`,
      label,
      badge: 'Tool',
      icon: 'search',
      status: 'completed',
      startedAt: AT,
      completedAt: AT + 4000,
      data: {},
      output: null,
      result: null,
      _isToolCall: true,
    })),
  },
]

const taskOf = (id: string): TaskRecord => ({
  id,
  title: 'Churn by week',
  messages: Array.from({ length: EXCHANGES }, exchange).flat(),
})

const holder = document.body.appendChild(document.createElement('main'))
holder.style.cssText = 'height: 100vh; display: flex; flex-direction: column'
let root = createRoot(holder)

const pause = (ms: number): Promise<unknown> => new Promise((resolve) => setTimeout(resolve, ms))
/**
 * The frame callback runs before the picture is drawn; the timeout set inside it comes as a later
 * task.
 */
const painted = (): Promise<unknown> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
  })
const scrollBox = (): HTMLElement => {
  const box = holder.querySelector<HTMLElement>('[data-scroll]')
  if (!box) throw new Error('There is no transcript.')
  return box
}

async function clear(): Promise<void> {
  root.unmount()
  // openPlain() writes markup that React knows nothing of, so unmounting alone would leave it
  // behind.
  holder.replaceChildren()
  // React does not render into a root again once it is unmounted.
  root = createRoot(holder)
  await pause(100)
}

async function settled(): Promise<void> {
  // Starts at 1 so that the loop is entered. It ends after a full pause in which no node was added
  // or removed; changes to attributes or text do not count.
  let changes = 1
  const observer = new MutationObserver((records) => (changes += records.length))
  observer.observe(holder, { subtree: true, childList: true })
  while (changes > 0) {
    changes = 0
    await pause(QUIET_MS)
  }
  observer.disconnect()
}

let opened = 0
const open = (): void => {
  // A new id for each opening, so that the view gets a task it has not shown before.
  opened += 1
  root.render(<ChatView task={taskOf(`task-${opened}`)} />)
}

async function timeOf(work: () => void): Promise<number> {
  const start = performance.now()
  work()
  await painted()
  return performance.now() - start
}

/** How much of the view's height shows no row. */
function blankShare(box: HTMLElement): number {
  const { top, left, width, height } = box.getBoundingClientRect()
  // The middles of eight equal bands: in a box 800 high they lie 50, 150 and so on to 750 below
  // its top. A share above 0.5 therefore needs five points without a row.
  const points = Array.from({ length: 8 }, (_, at) => top + (height * (at + 0.5)) / 8)
  const isRow = (y: number): boolean =>
    document.elementFromPoint(left + width / 2, y)?.closest('.user-turn, .answer-turn') !== null
  return points.filter((y) => !isRow(y)).length / points.length
}

Object.assign(window, {
  /** Until the newest screen can be read. */
  async openTask() {
    await clear()
    const ms = await timeOf(open)
    const isThere = scrollBox().textContent?.includes(`week ${EXCHANGES - 1}?`)
    if (!isThere) throw new Error('The newest message is not there.')
    return ms
  },
  /** The same elements in a page that has nothing else to do. */
  async openPlain() {
    await clear()
    open()
    await settled()
    const markup = holder.innerHTML
    // The markup is kept as text, so the timed step can begin with an empty holder.
    await clear()
    return timeOf(() => {
      holder.innerHTML = markup
      const box = scrollBox()
      // Reading scrollHeight forces the layout, and the newest messages come into view.
      box.scrollTop = box.scrollHeight
    })
  },
  /** Up through the whole conversation as fast as a hand can: how often nothing was there. */
  async scrollUp() {
    await clear()
    open()
    await painted()
    const box = scrollBox()
    let blanks = 0
    let screens = 0
    // Rows may still be added above while scrolling, so reaching the top is not the end until all
    // 500 questions are in the page.
    const isWhole = () => holder.querySelectorAll('.user-turn').length === EXCHANGES
    while (box.scrollTop > 0 || !isWhole()) {
      box.scrollTop -= box.clientHeight
      await painted()
      screens += 1
      if (blankShare(box) > 0.5) blanks += 1
    }
    return { blanks, screens }
  },
  /** A frame of an answer at the end of a conversation, in time that the page's thread is busy. */
  async answerIn(exchanges: number) {
    await clear()
    const task = taskOf(`live-${exchanges}`)
    // An exchange is two messages, a question and its answer, so 5 exchanges take the first 10.
    const messages = task.messages.slice(0, exchanges * 2)
    const draw = (content: string) =>
      flushSync(() => {
        const live = { role: '_streaming', content, steps: [], streamStatus: 'streaming' } as const
        root.render(<ChatView task={{ ...task, messages: [...messages, live] }} />)
      })
    draw('A first word')
    await settled()
    const frames: number[] = []
    for (let word = 0; word < WORDS; word += 1) {
      const start = performance.now()
      draw(`A first word${' and another'.repeat(word)}`)
      // Taken before the wait for the picture, so that idle time stays out. Of the 100 sorted
      // times the one at index 50 is returned.
      frames.push(performance.now() - start)
      await painted()
    }
    // Other programs disturb some of them.
    return frames.toSorted((a, b) => a - b)[WORDS / 2]
  },
})
