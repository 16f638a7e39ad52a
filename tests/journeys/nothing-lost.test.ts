// However the app ends, what a person wrote and chose is there at the next start. BRISEL_ROUNDS asks for more
// than the few rounds of each run, and then for all places where people write.
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type JourneyApp, startApp } from './tools/app'
import { FIRST_PLACES, goWriting, LATER_PLACES, prepareWriting } from './tools/writing-places'

const ROUNDS = Number(process.env['BRISEL_ROUNDS'] ?? 4)
const IS_LONG = ROUNDS > 10
const PLACES = { ...FIRST_PLACES, ...(IS_LONG && LATER_PLACES) }
const NAMES = Object.keys(PLACES)
const FIELD = '.composer-frame textarea'
/** The end comes at no certain moment of what the app does then, and as soon as with the last key. */
const SPREAD_MS = 500

const ENDS = [
  ['a power cut', (app: JourneyApp) => app.crash()],
  ['a quit', (app: JourneyApp) => app.quit()],
  ['a killed app', (app: JourneyApp) => app.kill('SIGKILL')],
] as const

/** All that can be found again: what the page keeps, and what the server has of the talks. */
const FIND_ALL = `(async () => {
  const api = 'http://127.0.0.1:' + vekkotron.serverPort + '/api/v1/conversations/'
  const read = async (path) => (await fetch(api + path)).text()
  const { conversations } = JSON.parse(await read('?project=all&limit=200'))
  const histories = await Promise.all(conversations.map(({ id }) => read(id + '/items?limit=200')))
  return [...Object.values({ ...localStorage }), ...histories].join()
})()`

/** Documents that the server has saved. */
async function savedDocuments({ home }: JourneyApp): Promise<string> {
  const folder = join(home, 'brisel/projects')
  const files = await readdir(folder, { recursive: true })
  const documents = files.filter((name) => name.endsWith('.cdoc.json'))
  return (await Promise.all(documents.map((name) => readFile(join(folder, name), 'utf8')))).join()
}

type Step = (app: JourneyApp, text: string) => Promise<void>

const write = async (app: JourneyApp, text: string): Promise<void> => {
  await app.click(FIELD)
  // The press may have fallen into what stands there.
  await app.press('Control+End')
  await app.type(text)
}
const send = async (app: JourneyApp, text: string): Promise<void> => {
  await write(app, text)
  await app.press('Enter')
}

/** A sitting: it may end after each of these. */
const STEPS: Readonly<Record<string, Step>> = {
  'A note': write,
  'A task': send,
  'Another question': send,
  'And one more': send,
  'Half a thought': write,
}

const SHOWN_THEME = 'document.body.dataset.theme'

async function changeTheme(app: JourneyApp): Promise<string> {
  const next = (await app.evaluate(SHOWN_THEME)) === 'dark' ? 'Light' : 'Dark'
  await app.click('.display-entry')
  await app.click(next)
  await app.press('Escape')
  await app.notSee('.modal')
  return next.toLowerCase()
}

/** In the page's own time: a busy machine keeps it from its work as long as from its clock. */
const pause = (app: JourneyApp, ms: number): Promise<void> =>
  app.evaluate(`new Promise((done) => setTimeout(done, ${ms}))`)

/** Answers what must be there afterwards. */
async function work(app: JourneyApp, round: number): Promise<readonly string[]> {
  const steps = Object.entries(STEPS).slice(0, 1 + ((round * 3 + 1) % 5))
  const texts: string[] = []
  for (const [what, act] of steps) {
    const text = `${what} of sitting ${round}.`
    await act(app, text)
    texts.push(text)
    await pause(app, Math.random() * SPREAD_MS)
  }
  const place = NAMES[round % NAMES.length] ?? ''
  const text = `Last in ${place}, sitting ${round}.`
  if (PLACES[place]) await goWriting(app, PLACES[place])
  await app.type(` ${text}`)
  await pause(app, Math.random() * SPREAD_MS)
  return [...texts, text]
}

test('nothing is lost, however the app ends', { timeout: 120_000 + ROUNDS * 120_000 }, async () => {
  const home = await mkdtemp(join(tmpdir(), 'brisel-lost-'))
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
  let expected: readonly string[] = []
  let theme = 'dark'
  let before = 'nothing'
  for (let round = 0; round <= ROUNDS; round += 1) {
    const [ending, end] = ENDS[round % ENDS.length] ?? ENDS[0]
    const isPrepared = IS_LONG && round === 0
    // Later an answer takes longer than a sitting.
    const env = { BRISEL_AGENT_SPEED: isPrepared ? '20' : '1' }
    const app = await startApp({ home, env, isSetUp: round === 0 })
    try {
      await app.click('Brisel')
      await app.see(FIELD)
      expect(await app.evaluate(SHOWN_THEME)).toBe(theme)
      await expect
        .poll(
          async () => {
            const all = (await app.evaluate<string>(FIND_ALL)) + (await savedDocuments(app))
            return expected.filter((text) => !all.includes(text))
          },
          { message: `lost before sitting ${round}` },
        )
        .toEqual([])
      if (isPrepared) await prepareWriting(app)
      theme = await changeTheme(app)
      // Of very many drafts, the oldest are let go.
      expected = [...expected, ...(await work(app, round))].slice(-30)
      await end(app)
      before = ending
    } catch (error) {
      await app.quit()
      throw new Error(`After ${before}, in round ${round}: ${String(error)}`, { cause: error })
    }
  }
})
