import type { Browser, CDPSession, Page } from 'playwright-core'
import { type Measured, withPage } from './tools/page'
import { LONGEST_TASK_MS, longestAt95, type Task, valueAt } from './tools/tasks'

const ROUNDS = 5

interface TraceEvent {
  readonly name: string
  readonly pid: number
  readonly tid: number
  readonly ts: number
  readonly tdur?: number
  readonly args?: { readonly name?: string }
}

/** What the page's thread did meanwhile, in its own time: other programs do not count. */
async function tasksDuring(
  session: CDPSession,
  work: () => Promise<unknown>,
): Promise<readonly Task[]> {
  const events: TraceEvent[] = []
  const collect = ({ value }: { readonly value: readonly object[] }): void => {
    events.push(...(value as readonly TraceEvent[]))
  }
  session.on('Tracing.dataCollected', collect)
  await session.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: ['toplevel', '__metadata'], excludedCategories: ['*'] },
  })
  await work()
  const complete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve))
  await session.send('Tracing.end')
  await complete
  session.off('Tracing.dataCollected', collect)

  const threads = events.filter(({ name, args }) => {
    return name === 'thread_name' && args?.name === 'CrRendererMain'
  })
  const isOfPage = ({ pid, tid }: TraceEvent): boolean =>
    threads.some((thread) => thread.pid === pid && thread.tid === tid)
  return events
    .filter((event) => event.name === 'ThreadControllerImpl::RunTask' && isOfPage(event))
    .map(({ ts, tdur = 0 }) => ({ at: ts / 1000, ms: tdur / 1000 }))
}

const total = (tasks: readonly Task[]): number => tasks.reduce((sum, { ms }) => sum + ms, 0)

async function measure(view: Page, browser: Browser) {
  const session = await browser.newBrowserCDPSession()
  await view.evaluate('finished()') // everything is loaded and warm
  const ratios: number[] = []
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const once = await tasksDuring(session, () => view.evaluate('finished()'))
    const unseen = await tasksDuring(session, () => view.evaluate('unseen()'))
    const streamed = await tasksDuring(session, () => view.evaluate('streamed()'))
    ratios.push((total(streamed) - total(unseen)) / total(once))
    longest.push(longestAt95(streamed))
  }
  return { ratio: valueAt(0.5, ratios), longest: valueAt(0.5, longest) }
}

/** What a long answer costs while it is written, beside drawing it when it is done. */
export async function run(): Promise<readonly Measured[]> {
  const { ratio, longest } = await withPage('answer-page', 'streamed', measure)
  return [
    {
      name: 'an answer as it streams, beside drawing it once',
      ratio,
      atMost: 3,
    },
    {
      name: 'its longest tasks, of the time that a person feels',
      ratio: longest / LONGEST_TASK_MS,
      atMost: 1,
    },
  ]
}
