import { randomUUID } from 'node:crypto'
import type { HandOverWaitFor } from '../../../shared/browser/requests'
import { signOfLife, type Stage } from '../agent/agent'
import { BrowserRefusal } from './bridge-client'

/** How the time ended in which the person had the browser. */
export type HandOverEnd = 'done' | 'later' | 'stop' | 'closed'

/** People are called away. The browser stays theirs after that, and giving it back continues the task. */
const WAITS_S = 30 * 60
/** The page gives up on a turn that is silent for minutes. */
const SIGN_OF_LIFE_MS = 60_000

const MANUAL =
  "Use the browser beside the chat, and click Done in the browser when you're finished."
const WATCHING =
  "Use the browser beside the chat. I'll carry on by myself once that's done, or click Done in the browser."

/**
 * Gives the person the browser for what is theirs to do, and waits until it comes back.
 *
 * @param waitFor what brings it back by itself
 */
export async function handOver(
  stage: Stage,
  reason: string,
  waitFor: HandOverWaitFor | null,
): Promise<HandOverEnd> {
  const { browser } = stage
  const url = await browser.address()
  await browser.handOver(reason, waitFor)
  const host = URL.parse(url)?.hostname || 'a page with no web address'
  const { status, values } = await whileAlive(stage, (over) =>
    stage.ask({
      id: `browser:${randomUUID()}`,
      prompt: `Your turn on ${host}: ${reason}\n\n${waitFor ? WATCHING : MANUAL}`,
      options: [
        { value: 'later', label: 'Finish later' },
        { value: 'stop', label: 'Stop' },
      ],
      allowCustom: false,
      timeoutS: WAITS_S,
      elsewhere: () => backOrClosed(browser.untilBack(over)),
    }),
  )
  const [end] = values
  if (status !== 'answered') return 'later'
  return end === 'done' || end === 'stop' || end === 'closed' ? end : 'later'
}

const backOrClosed = (back: Promise<boolean>): Promise<readonly HandOverEnd[]> =>
  back.then(
    (isBack) => [isBack ? 'done' : 'later'],
    (error: unknown) => {
      if (error instanceof BrowserRefusal) return ['closed']
      throw error
    },
  )

/** The person took the browser by themselves. Answers whether it came back. */
export const waitForPerson = (stage: Stage): Promise<boolean> =>
  whileAlive(stage, (over) =>
    stage.browser.untilBack(AbortSignal.any([over, AbortSignal.timeout(WAITS_S * 1000)])),
  )

async function whileAlive<Result>(
  { signal, emit }: Stage,
  wait: (over: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const end = new AbortController()
  const alive = setInterval(() => emit(signOfLife), SIGN_OF_LIFE_MS)
  try {
    return await wait(AbortSignal.any([signal, end.signal]))
  } finally {
    clearInterval(alive)
    end.abort()
  }
}
