// @vitest-environment jsdom
// The person opens something to write in it, and the agent writes there before they save. Both are kept.
import { expect, test } from 'vitest'
import { recordsOf } from '../../shared/json'
import { openPage, startServer } from '../journeys/tools/app-trial'

/**
 * The person changes the first line and the agent adds a second, so the two changes don't overlap
 * and `BOTH` can hold them whole.
 */
const GRAMS = 'Weigh in grams.'
const MINE = 'Weigh in grams, never in cups.'
const THEIRS = 'Weigh in grams.\nBake on steel.'
const BOTH = 'Weigh in grams, never in cups.\nBake on steel.'

type Ask = (method: string, path: string, body?: object) => Promise<Record<string, unknown>>

/**
 * One sort of thing that both can write. The test calls `make` first, hands its `write` to `edit`
 * as `meanwhile`, and compares what `read` gives at the end.
 */
interface Kind {
  /** Makes it with the first text, and answers how its text is written and read by somebody else. */
  readonly make: (ask: Ask) => Promise<{
    readonly write: (text: string) => Promise<unknown>
    readonly read: () => Promise<unknown>
  }>
  /** Opens it in the page, lets `meanwhile` happen, and saves what the person made of it. */
  readonly edit: (meanwhile: () => Promise<unknown>) => Promise<unknown>
}

const kinds: Readonly<Record<string, Kind>> = {
  'a memory': {
    async make(ask) {
      const write = (content: string) =>
        ask('PUT', '/memory/', { scope: 'global', category: 'rules', content })
      await write(GRAMS)
      return {
        write,
        // Takes the first record of the list, so the memory made here has to come first there.
        read: async () => recordsOf((await ask('GET', '/memory/'))['list'])[0]?.content,
      }
    },
    async edit(meanwhile) {
      // The page's modules are imported within `edit`, which the test calls only after `openPage`.
      const screen = await import('../../renderer/brisel/views/memories/memories')
      await screen.openMemories()
      const file = screen.memories.get().all?.sections[0]?.files[0]
      if (!file) throw new Error('There is no memory')
      await screen.showMemory(file)
      screen.editMemory(file)
      screen.writeMemory(MINE)
      // The person's text is already written but not yet kept. The agent's write falls in between,
      // so `keepMemory` starts from a text that the server no longer has.
      await meanwhile()
      await screen.keepMemory(file)
    },
  },
  'a skill': {
    async make(ask) {
      const write = (declarative: string) => ask('PUT', '/skills/bread', { declarative })
      await ask('POST', '/skills', { label: 'bread', description: 'Bread', declarative: GRAMS })
      const read = async () => recordsOf((await ask('GET', '/skills'))['skills'])[0]?.declarative
      return { write, read }
    },
    async edit(meanwhile) {
      const { draftOf, saveSkillForm } =
        await import('../../renderer/brisel/views/skills/editor/save-skill')
      const { fetchSkills } = await import('../../renderer/brisel/api/skills')
      // Fetched before `meanwhile`, so `skill` still holds `GRAMS` when the form is saved.
      // Fetching it afterwards would leave no conflict to try.
      const [skill = null] = (await fetchSkills()).skills ?? []
      await meanwhile()
      const form = { ...draftOf(skill), declarative: MINE }
      await saveSkillForm(form, { skill, offers: 'nothing' })
    },
  },
  'a schedule': {
    async make(ask) {
      // A day ahead, so that the schedule doesn't come due while the test runs.
      const next_run_at = new Date(Date.now() + 86_400_000).toISOString()
      const { id } = await ask('POST', '/schedules/', {
        title: 'Bread',
        prompt: GRAMS,
        next_run_at,
      })
      return {
        write: (prompt) => ask('PUT', `/schedules/${String(id)}`, { prompt }),
        read: async () => recordsOf((await ask('GET', '/schedules/'))['schedules'])[0]?.prompt,
      }
    },
    async edit(meanwhile) {
      const { reloadSchedules, schedules } =
        await import('../../renderer/brisel/state/data/schedules')
      const { formOfSchedule } =
        await import('../../renderer/brisel/components/schedule/schedule-form')
      const { bodyOnNewest } =
        await import('../../renderer/brisel/components/schedule/use-schedule-submit')
      const { handleUpdateSchedule } =
        await import('../../renderer/brisel/state/schedules/operations')
      await reloadSchedules()
      // Taken out of the state before the agent writes. The form below is made from this older
      // copy, though it is made later.
      const [edited] = schedules.get()
      if (!edited) throw new Error('There is no schedule')
      await meanwhile()
      const from = formOfSchedule(edited)
      const context = { edited, projects: [] }
      // The pair is the form as it was opened, with `GRAMS`, and as the person left it, with
      // `MINE`. The difference between them is what the person changed.
      const body = await bodyOnNewest([from, { ...from, prompt: MINE }], Date.now(), context)
      await handleUpdateSchedule(edited.id, body)
    },
  },
  'the instructions of a folder': {
    async make(ask) {
      const path = '/projects/general/files/.vekko/vekko.md'
      const write = (content: string) => ask('PUT', path, { content })
      await write(GRAMS)
      return { write, read: async () => (await ask('GET', path))['content'] }
    },
    // Nothing is opened here: the agent writes first, and the person's text is an addition rather
    // than a changed copy. It is expected below the agent's text, after an empty line.
    async edit(meanwhile) {
      const { writeInstructions } =
        await import('../../renderer/brisel/state/actions/project-instructions')
      await meanwhile()
      await writeInstructions({ project: 'general', text: 'Never in cups.' })
    },
  },
}

test.each(Object.entries(kinds))('%s keeps what both wrote', async (name, { make, edit }) => {
  const { port, ask } = await startServer()
  await openPage(port)
  const { write, read } = await make(ask)
  await edit(() => write(THEIRS))
  // The instructions are told apart by their name in `kinds`, so a new name for that entry must
  // still contain the word.
  expect(await read()).toBe(name.includes('instructions') ? `${THEIRS}\n\nNever in cups.` : BOTH)
})
