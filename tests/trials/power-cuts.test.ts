// What the local server has answered as saved outlives a power cut, which takes whatever wasn't flushed.
// BRISEL_CUTS=100 tries it that often.
import { readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { asList, asRecord, asText, type JsonRecord, recordsOf } from '../../shared/json'
import { testFolder, testRepository } from '../../local-server/testing/coding'
import { cutPower, flushAll } from './tools/disk'
import { openServer } from './tools/server'

const RECORDER = join(import.meta.dirname, 'tools/record-disk.js')

const cuts = Number(process.env['BRISEL_CUTS']) || 4

/** The server answers so many messages of a task at once. */
const MOST_ASKED = 50

type Ask = Awaited<ReturnType<typeof openServer>>['ask']

/** Something that a person does again and again, each time with the next number. */
interface Habit {
  /**
   * The answer has to carry its status in http, by which goOn decides whether the number counts as
   * saved.
   */
  readonly save: (ask: Ask, number: number) => Promise<JsonRecord>
  /** All numbers that are there. */
  readonly read: (ask: Ask) => Promise<readonly unknown[]>
  /** Each time takes the place of the last. */
  readonly replaces?: boolean
}

/**
 * Takes the digits at the end, so Hello 12 gives 12. A text without them gives NaN, which matches
 * no saved number.
 */
const numbersIn = (texts: readonly unknown[]) =>
  texts.map((text) => Number(/\d+$/.exec(String(text))?.[0]))

/** Git writes the working copies, and has its own way to keep them whole. */
const isOthers = (path: string) => path.endsWith('/trees')

const FILE = '/projects/general/files/notes/bread.txt'

/** The first messages make what the others go on with. */
function habits(repository: string): Readonly<Record<string, Habit>> {
  // The first save of a habit fills in its id, and later saves and reads use it across restarts.
  // Reading before that would ask for nothing that exists.
  let [task, coding, doc] = ['', '', '']
  return {
    'an answer': {
      async save(ask, number) {
        task ||= asText((await ask('POST', '/conversations', { topic: 'Bread' }))['id'])
        const input = `Say ${number}`
        const body = { input, conversation: task, stream: false }
        return ask('POST', '/responses', body)
      },
      async read(ask) {
        const items = recordsOf(
          (await ask('GET', `/conversations/${task}/items?limit=500`))['items'],
        )
        // A message counts only if the item after it ends with a completed response. Say 3 with a
        // broken-off answer is thus missing from the numbers.
        return items
          .filter(
            (_, at) =>
              asRecord(asList(items[at + 1]?.['events']).at(-1))['type'] === 'response.completed',
          )
          .map(({ content }) => content)
      },
    },
    'a document': {
      async save(ask, number) {
        // The first save makes the document and finds its id; from then on the number lives in the
        // title alone.
        if (doc === '') {
          await ask('POST', '/responses', { input: '/scenario doc', stream: false })
          const [card] = recordsOf((await ask('GET', '/artifacts'))['list'])
          doc = `/docs/local/${asText(card?.['id'])}`
        }
        return ask('POST', `${doc}/ops`, { ops: [{ op: 'rename_doc', title: `Doc ${number}` }] })
      },
      read: async (ask) => [asRecord((await ask('GET', doc))['doc'])['title']],
      replaces: true,
    },
    'a key': {
      // Key and greeting go in one request. The reading sees merely whether the key is set, so the
      // greeting carries the number and is left out if the key is gone.
      save: (ask, number) =>
        ask('PUT', '/settings', {
          values: { decision_model_api_key: `sk-${number}`, greeting: `Hello ${number}` },
        }),
      async read(ask) {
        const rows = recordsOf((await ask('GET', '/settings'))['list'])
        const isKept = rows.some((row) => row['key'] === 'decision_model_api_key' && row['is_set'])
        return rows.filter(({ key }) => isKept && key === 'greeting').map(({ value }) => value)
      },
      replaces: true,
    },
    'a schedule': {
      // Due in 24 hours, well past the two hours that the test may take, so no schedule runs
      // meanwhile.
      save: (ask, number) =>
        ask('POST', '/schedules', {
          title: 'Bread',
          prompt: `Bake ${number}`,
          next_run_at: new Date(Date.now() + 86_400_000).toISOString(),
        }),
      read: async (ask) =>
        recordsOf((await ask('GET', '/schedules'))['schedules']).map(({ prompt }) => prompt),
    },
    'a file': {
      save: (ask, number) => ask('PUT', FILE, { content: `Line ${number}` }),
      read: async (ask) => [(await ask('GET', FILE))['content']],
      replaces: true,
    },
    'a coding task': {
      async save(ask, number) {
        const prompt = `Build ${number}`
        // Later prompts become turns of the same session; the first one makes it, with a working
        // copy of the repository.
        if (coding !== '') {
          return ask('POST', `/coding/sessions/${coding}/turns`, { prompt })
        }
        const wish = { path: repository, workspace_mode: 'worktree', engine_id: 'practice', prompt }
        const made = await ask('POST', '/coding/sessions', wish)
        coding = asText(made['id'])
        return made
      },
      async read(ask) {
        const { items } = await ask('GET', `/coding/sessions/${coding}/events?after=0`)
        return recordsOf(items)
          .filter(({ type }) => type === 'user_message')
          .map(({ text }) => text)
      },
    },
  }
}

// Only there an open file can be found again by its number.
test.runIf(process.platform === 'linux')(
  `what was answered as saved outlives ${cuts} power cuts`,
  async () => {
    const home = testFolder()
    const [notes, next] = [testFolder(), testFolder()]
    // Loaded into the server's process ahead of its own code, the recorder learns from its address
    // which folder to watch and where its notes go.
    const recorder = `${pathToFileURL(RECORDER).href}?${new URLSearchParams({ disk: home, notes })}`
    flushAll(notes, home)
    const server = await openServer(home, ['--import', recorder])
    // Ends the server even if a check fails halfway.
    onTestFinished(server.cut)
    const known = Object.entries(habits(testRepository({ 'bread.txt': 'Rye' }))).map(
      ([name, habit]) => ({ name, habit, saved: [] as number[], next: 1 }),
    )
    type Known = (typeof known)[number]

    async function goOn(one: Known) {
      // The number is used up before the request goes out, so one whose answer was lost isn't
      // given out again.
      const number = one.next++
      const { http } = await one.habit.save(server.ask, number)
      // Without a status the comparison is false, so a save of unclear outcome isn't demanded
      // later.
      if (Number(http) < 300) one.saved.push(number)
    }

    /** Until the server is gone. */
    async function keepOn(one: Known) {
      // Has no end of its own: the loop is left when a request to the stopped server throws.
      for (;;) {
        await goOn(one)
        await wait(Math.random() * 30)
      }
    }

    async function check({ name, habit, saved }: Known, about: string) {
      const found = numbersIn(await habit.read(server.ask))
      // If 5 was answered as saved, a title with 6 is fine, as its save may have been written
      // without the answer getting through; a title with 4 means that 5 is lost. Habits that add
      // up need the very number.
      const isThere = (number: number) =>
        found.some((one) => (habit.replaces ? one >= number : one === number))
      // More than the latest 50 can't be expected, since a task's messages come back in such a
      // portion.
      const lost = saved.slice(-MOST_ASKED).filter((number) => !isThere(number))
      expect(lost, `${name}, ${about}, where there is ${found.join(', ')}`).toEqual([])
    }

    // One save of each habit comes before the first cut, so the ids exist even if the cut falls at
    // once.
    for (const one of known) await goOn(one)
    for (let round = 0; round < cuts; round += 1) {
      // Round 0 has late names and round 1 early ones, so two rounds cover both.
      const areNamesEarly = round % 2 === 1
      const ms = Math.round(Math.random() * 700)
      const about = `cut ${round} after ${ms} ms, names ${areNamesEarly ? 'early' : 'late'}`
      // Started but not awaited, so the cut falls into running work. allSettled takes the errors
      // with which the loops end.
      const work = Promise.allSettled(known.map(keepOn))
      await wait(ms)
      await server.cut()
      // After this no loop adds to saved any more, and the check works on a settled list.
      await work
      const left = join(next, String(round))
      cutPower({ notes, areNamesEarly, isOthers }, home, left)
      // What the cut has left takes over the old path, because the server and the recorder were
      // given that one.
      rmSync(home, { recursive: true })
      renameSync(left, home)
      // Notes from before the cut describe files that were just replaced. They are cleared and
      // made anew while the server is still down and can't write.
      for (const name of readdirSync(notes)) rmSync(join(notes, name))
      flushAll(notes, home)
      await server.start()
      // The saved numbers carry over from round to round, so a later check also covers saves from
      // before earlier cuts.
      for (const one of known) await check(one, about)
      // Saved numbers alone are not enough: a file that was put aside anywhere in the folder fails
      // the round too.
      const damaged = readdirSync(home, { encoding: 'utf8', recursive: true }).filter((path) =>
        path.includes('.aside-'),
      )
      expect(damaged, about).toEqual([])
    }
  },
  7_200_000,
)
