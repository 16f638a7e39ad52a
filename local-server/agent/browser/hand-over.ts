import { randomUUID } from 'node:crypto'
import type { HandOverWaitFor } from '../../../shared/browser/requests'
import { signOfLife, type Stage } from '../agent'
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
  await browser.handOver(reason, waitFor)
  return askPerson(stage, reason, waitFor !== null, browser.untilBack)
}

/** Waits for whoever keeps the agent from the browser, or for what only they can answer there. */
export async function waitForPerson(stage: Stage, refusal: BrowserRefusal): Promise<HandOverEnd> {
  const { browser } = stage
  // Its own words are in its own language.
  if (refusal.dialog !== null) return askPerson(stage, refusal.dialog, true, browser.untilAnswered)
  const reason = await browser.heldFor()
  // A site may want a name and a password before it shows anything.
  if (reason !== '') return askPerson(stage, reason, false, browser.untilBack)
  const isBack = await whileAlive(stage, (over) =>
    browser.untilBack(AbortSignal.any([over, AbortSignal.timeout(WAITS_S * 1000)])),
  )
  return isBack ? 'done' : 'later'
}

/** @param isWatched the person need not say that they are done */
async function askPerson(
  stage: Stage,
  reason: string,
  isWatched: boolean,
  untilDone: (within: AbortSignal) => Promise<boolean>,
): Promise<HandOverEnd> {
  const host = URL.parse(await stage.browser.address())?.hostname || 'a page with no web address'
  const { status, values } = await whileAlive(stage, (over) =>
    stage.ask({
      id: `browser:${randomUUID()}`,
      prompt: `Your turn on ${host}: ${reason}\n\n${isWatched ? WATCHING : MANUAL}`,
      options: [
        { value: 'later', label: 'Finish later' },
        { value: 'stop', label: 'Stop' },
      ],
      allowCustom: false,
      timeoutS: WAITS_S,
      elsewhere: () => doneOrClosed(untilDone(over)),
    }),
  )
  const [end] = values
  if (status !== 'answered') return 'later'
  return end === 'done' || end === 'stop' || end === 'closed' ? end : 'later'
}

const doneOrClosed = (done: Promise<boolean>): Promise<readonly HandOverEnd[]> =>
  done.then(
    (isDone) => [isDone ? 'done' : 'later'],
    (error: unknown) => {
      if (error instanceof BrowserRefusal) return ['closed']
      throw error
    },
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
