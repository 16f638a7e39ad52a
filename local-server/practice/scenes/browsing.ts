import type { PageAnswer } from '../../../shared/browser/page'
import type { JsonRecord } from '../../../shared/json'
import { BrowserRefusal } from '../../agent/browser/bridge-client'
import { handOver, waitForPerson } from '../../agent/browser/hand-over'
import { openPage } from '../../agent/browser/open-page'
import { BROWSER_WORK } from '../../agent/agent'
import type { Stage } from '../../agent/agent'
import type { Director, Scenario } from './director'

interface Stop {
  readonly seller: string
  readonly site: string
  /** What leads to the prices there. */
  readonly link: string
  readonly types?: string
}

const STOPS: readonly Stop[] = [
  { seller: 'The Grain Report', site: 'grain-report', link: 'Prices' },
  { seller: 'Halm Mill', site: 'halm-mill', link: 'Search our flours', types: 'rye flour' },
  { seller: 'Koppel Mill', site: 'koppel-mill', link: 'Trade prices' },
]
const KILOS = 500
const TEXT = 3000
/** As long as it takes a person to see what the agent sees. */
const GLANCE_MS = 1200

const browser: Scenario = {
  name: 'browser',
  shows: 'compares prices on three sites, and needs you to sign in to one',
  async play(director) {
    const { think, say, cite, stage } = director
    // The hosted service's stand-in serves the sites, each under a name of its own.
    const port = URL.parse(process.env.BRISEL_PROVIDER_ORIGIN ?? '')?.port
    if (!port || !stage.browser.isOffered()) {
      await say('There is no browser here that we could share. The desktop app has one.')
      return
    }
    await think('First what the market pays, then what the two mills ask.')
    const found: Found[] = []
    try {
      for (const stop of STOPS) {
        const prices = await lookUp(director, stop, `http://${stop.site}.localhost:${port}/`)
        // Who says that they are done may not have signed in.
        if (!prices || Number.isNaN(ryeIn(prices.page))) {
          await say(`Then I leave ${stop.seller} out. Ask me again when you have signed in there.`)
          return
        }
        found.push({ ...prices, seller: stop.seller, price: ryeIn(prices.page) })
      }
    } catch (error) {
      if (!(error instanceof BrowserRefusal)) throw error
      await say(`I can’t go on in the browser: ${error.message}`)
      return
    }
    await say(answerWith(found))
    cite(
      found.map(({ id, seller, page }) => ({
        tool_use_id: id,
        kind: 'web',
        label: seller,
        url: page.url,
      })),
      found.map(({ id, price }) => ({ text: price.toFixed(2), from: id })),
    )
  },
}

interface Prices {
  /** Of the step that found them. */
  readonly id: string
  readonly page: PageAnswer
}
interface Found extends Prices {
  readonly seller: string
  readonly price: number
}

const ryeIn = ({ text }: PageAnswer) => Number(/Rye flour[^€]*€ (\d+\.\d+)/.exec(text)?.[1])

/** Null when the person would rather not sign in now. */
async function lookUp({ stage, pause }: Director, stop: Stop, url: string): Promise<Prices | null> {
  const { browser } = stage
  await step(stage, { action: 'open', url }, () => openPage(stage, url))
  await pause(GLANCE_MS)
  const prices = await step(stage, { action: 'act' }, async () => {
    const element = await find(stage, stop.link, url)
    const { types } = stop
    const move = types ? { action: 'type', text: types, submit: true } : { action: 'click' }
    return (await browser.step({ ...move, element })) ?? browser.read(TEXT)
  })
  await pause(GLANCE_MS)
  if (prices.page.elements.every(({ type }) => type !== 'password')) return prices
  const wish = 'Sign in to see the trade prices.'
  const { page: end } = await step(stage, { action: 'hand_to_user' }, () =>
    handOver(stage, wish, { page: 'changes' }),
  )
  return end === 'done' ? step(stage, { action: 'page' }, () => browser.read(TEXT)) : null
}

/** Whoever took the browser in between may have left it anywhere. */
async function find(stage: Stage, name: string, url: string): Promise<number | undefined> {
  const named = (page: PageAnswer | null) => page?.elements.find((one) => one.name === name)?.id
  return named(await stage.browser.read(0)) ?? named(await openPage(stage, url))
}

/** Tells what it does, and waits where the person has taken the browser. */
async function step<Result>(stage: Stage, tells: JsonRecord, work: () => Promise<Result>) {
  const run = stage.startTool({ name: BROWSER_WORK, args: {} })
  try {
    for (;;) {
      run.progress(JSON.stringify(tells))
      try {
        return { id: run.id, page: await work() }
      } catch (error) {
        if (!(error instanceof BrowserRefusal) || !error.isForPerson) throw error
        run.progress(JSON.stringify({ action: 'hand_to_user' }))
        if ((await waitForPerson(stage, error)) !== 'done') throw error
      }
    }
  } finally {
    run.end('')
  }
}

function answerWith(found: readonly Found[]): string {
  const [, halm, koppel] = found.map(({ price }) => price)
  const saved = Math.round(((halm ?? 0) - (koppel ?? 0)) * KILOS)
  const rows = found.map(
    ({ seller, price }) => `| ${seller} | ${price.toFixed(2)} | ${Math.round(price * KILOS)} |`,
  )
  return [
    '## Koppel Mill has the better price for rye',
    `For ${KILOS} kilos you pay **${saved} euros less** there, and little more than the market does.`,
    `| | A kilo | ${KILOS} kilos |\n|---|--:|--:|\n${rows.join('\n')}`,
    'The sites are made up and live on this machine. The browser is a real one.',
  ].join('\n\n')
}

export const browsing = [browser]
