// Whatever of a coding task is cut off, nothing is lost or doubled, and the task goes on afterwards.
// BRISEL_KILLS=300 tries it that often.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { recordsOf } from '../../shared/json'
import { gitIn, testFolder, testRepository } from '../../local-server/testing/coding'
import { openServer } from './tools/server'

const FILES = 800
const ENDED = ['ready', 'completed', 'cancelled', 'failed', 'interrupted']

/** What is under way when everything ends. */
const STEPS = ['begin', 'fork', 'write', 'commit', 'apply', 'stop', 'remove'] as const
type Step = (typeof STEPS)[number]

/**
 * Without a number, or with 0, each of the seven steps is cut once. With 300 they take turns, and
 * the moments of the cuts are left to chance.
 */
const kills = Number(process.env['BRISEL_KILLS']) || STEPS.length
const isLong = kills > STEPS.length

/** Git locks a copy while it makes it. */
function isCopying(folder: string) {
  // Git makes this folder with the first worktree, so until then its absence means that nothing is
  // being copied.
  const entries = join(folder, '.git/worktrees')
  const names = existsSync(entries) ? readdirSync(entries) : []
  return names.some((name) => existsSync(join(entries, name, 'locked')))
}

/**
 * Each file repeats its own number, so one that is cut short or mixed up with another is noticed.
 */
const textOf = (at: number) => `${at}\n`.repeat(200)
/**
 * Spreads the 800 files over 20 folders of 40: number 43 becomes part-3/43.txt.
 */
const placeOf = (at: number) => `part-${at % 20}/${at}.txt`

function makeRepository(): string {
  const numbers = Array.from({ length: FILES }, (_, at) => at)
  const folder = testRepository(Object.fromEntries(numbers.map((at) => [placeOf(at), textOf(at)])))
  gitIn(folder, 'config', 'user.name', 'Ada')
  gitIn(folder, 'config', 'user.email', 'ada@example.org')
  return folder
}

/** A short run takes the moment at which most is at stake, a long one moments of chance. */
async function untilCut(folder: string) {
  if (isLong) return wait(Math.random() * 700)
  const end = performance.now() + 250
  // A step that makes no copy is cut after 250 ms.
  while (!isCopying(folder) && performance.now() < end) await wait(3)
}

// Each round takes a task at rest, begins one step, cuts the server off in the middle of it,
// starts it again and checks everything. The rounds share one repository and one home, so damage
// from an earlier one would show up later too.
test(`coding tasks outlive ${kills} kills`, async () => {
  const folder = makeRepository()
  const home = testFolder()
  const server = await openServer(home)
  const ask = (method: string, path: string, body?: object) =>
    server.ask(method, `/coding${path}`, body)
  onTestFinished(() => server.cut())

  const tasks = async () => recordsOf((await ask('GET', '/sessions?includeArchived=true'))['items'])
  const wish = { path: folder, workspace_mode: 'worktree', engine_id: 'practice', prompt: '/long' }

  async function messagesOf(id: unknown) {
    const { items } = await ask('GET', `/sessions/${String(id)}/events?after=0`)
    return recordsOf(items).filter(({ type }) => type === 'user_message').length
  }

  async function ended(id: unknown) {
    // Has no limit of its own; a task that never ends is stopped by the time allowed for the whole
    // test.
    for (;;) {
      const task = await ask('GET', `/sessions/${String(id)}`)
      if (ENDED.includes(String(task['status']))) return task
      await wait(15)
    }
  }

  const steps: Readonly<Record<Step, (id: string) => Promise<unknown>>> = {
    begin: () => ask('POST', '/sessions', wish),
    fork: (id) => ask('POST', `/sessions/${id}/fork`),
    write: (id) => ask('POST', `/sessions/${id}/turns`, { prompt: '/long' }),
    commit: (id) => ask('POST', `/sessions/${id}/commit`, { message: 'Keep it' }),
    apply: (id) => ask('POST', `/sessions/${id}/apply`),
    async stop() {
      // The task handed in has already ended and could not be stopped, so this step begins one of
      // its own. The pause lets the cancel fall on different moments of its work.
      const begun = await ask('POST', '/sessions', wish)
      await wait(Math.random() * 150)
      await ask('POST', `/sessions/${String(begun['id'])}/cancel`)
    },
    remove: (id) => ask('DELETE', `/sessions/${id}`),
  }

  /** Everything that was there goes on, and nothing else is there. */
  async function check(about: string) {
    const known = await tasks()
    for (const { id, status } of known) {
      // Looked at right after the start: a task that was cut off must not still claim to be
      // working.
      expect(ENDED, about).toContain(status)
      const told = await ask('POST', `/sessions/${String(id)}/turns`, { prompt: '/long' })
      expect(told, about).toMatchObject({ http: 200 })
      expect(await ended(id), about).toMatchObject({ status: 'completed' })
      // Besides the diary of the practice agent nothing may differ. It counts as added or
      // modified, depending on whether the task's starting point already had it.
      const { files } = await ask('GET', `/sessions/${String(id)}/diff`)
      expect([about, recordsOf(files).map((file) => [file['path'], file['status']])]).toEqual([
        about,
        [['PRACTICE-DIARY.md', expect.stringMatching(/^[AM]$/)]],
      ])
      const saved = await ask('POST', `/sessions/${String(id)}/commit`, { message: 'Keep it' })
      expect(saved, about).toMatchObject({ http: 200 })
    }
    // Copies of removed tasks are cleared away in the background, and counting before that is over
    // would find too many.
    await expect
      .poll(() => ask('GET', '/workspace-cleanup'), { timeout: 20_000 })
      .toMatchObject({ failed: 0, running: false })
    const trees = gitIn(folder, 'worktree', 'list', '--porcelain').match(/^worktree /gm) ?? []
    // Git lists the repository itself as a worktree, too, so three tasks make four entries.
    expect(trees.length, about).toBe(known.length + 1)
    // Whatever was cut off, the files in the person's own folder must still have the text they
    // began with.
    for (let at = 0; at < FILES; at += 1) {
      expect(readFileSync(join(folder, placeOf(at)), 'utf8'), about).toBe(textOf(at))
    }
    const copies = join(home, 'server/coding/copies')
    // A folder without trees is not counted, so a removed task may leave one behind but not its
    // copy of the files.
    const kept = readdirSync(copies).filter((id) => existsSync(join(copies, id, 'trees')))
    expect(kept.sort(), about).toEqual(known.map(({ id }) => String(id)).sort())
  }

  for (let round = 0; round < kills; round += 1) {
    let [task] = await tasks()
    // None is left if the last one has been removed, so the round begins with a new one.
    task ??= await ask('POST', '/sessions', wish)
    await ended(task['id'])
    const messages = await messagesOf(task['id'])
    const step = STEPS[round % STEPS.length] ?? 'begin'
    const begun = performance.now()
    // Not awaited, as the cut is to come while it is under way. The catch is attached at once
    // because the cut may make the request fail, which would otherwise count as an unhandled
    // rejection.
    const under = steps[step](String(task['id'])).catch(() => undefined)
    await untilCut(folder)
    const ms = Math.round(performance.now() - begun)
    const about = `round ${round}: ${step}, ended after ${ms} ms`
    await server.cut()
    // The old request has to be settled before the server comes back, so that it does not run into
    // the next check.
    await under
    await server.start()
    if (step === 'write') {
      // The message was either kept before the cut or not at all. Two more would mean that it was
      // doubled.
      expect([messages, messages + 1], about).toContain(await messagesOf(task['id']))
    }
    await check(about)
    // A few are enough to go on with.
    for (const { id } of (await tasks()).slice(2)) await ask('DELETE', `/sessions/${String(id)}`)
  }
}, 7_200_000)
