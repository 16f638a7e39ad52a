// Whatever is cut off while a task moves, or leaves its comparison: nothing is lost and nothing is there twice.
// BRISEL_KILLS=200 tries each that often.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { asText, recordsOf } from '../../shared/json'
import { startServer, type ServerTrial } from '../journeys/tools/app-trial'

/**
 * A missing, zero or unreadable number gives 4 rounds.
 */
const KILLS = Number(process.env['BRISEL_KILLS']) || 4
/** By then the work is done, also on a busy machine. */
const LONGEST_MS = 150
/**
 * With 50,000 bytes a file this makes 3 MB to a folder, so that a kill has a chance to land in the
 * middle of the work.
 */
const FILES = 60
const SPEED = 1000

const names = Array.from({ length: FILES }, (_, at) => `picture-${at}.png`)
const content = Buffer.alloc(50_000, 7)

const fillFolder = (folder: string) => {
  mkdirSync(folder, { recursive: true })
  for (const name of names) writeFileSync(join(folder, name), content)
}

/**
 * A missing file throws and so fails the test too. Additional files are not noticed.
 */
const isWhole = (folder: string) =>
  names.every((name) => readFileSync(join(folder, name)).equals(content))

/** Ends the server at a moment of chance while it does something, and starts it again. */
async function cutOff({ kill, restart }: ServerTrial, work: () => Promise<unknown>) {
  // The request usually dies with the server, so its failure is caught at once; otherwise it would
  // surface as an unhandled rejection.
  const working = work().catch(() => undefined)
  await wait(Math.random() * LONGEST_MS)
  await kill()
  // The old request has to be over before the server is back, so that the checks meet no work from
  // before the kill.
  await working
  await restart()
}

const pathOf = async ({ ask }: ServerTrial, project: string) =>
  asText(
    recordsOf((await ask('GET', '/projects'))['projects']).find((one) => one.name === project)
      ?.path,
  )

test('a task that was moving is whole, in one place, and can move on', async () => {
  const server = await startServer(SPEED)
  const { ask } = server
  const scene = { input: '/scenario doc', stream: true, conversation: 'task-1' }
  await ask('POST', '/responses', scene)
  await ask('POST', '/projects', { name: 'Rye' })
  const homes = [await pathOf(server, 'general'), await pathOf(server, 'Rye')]
  const artifact = async () => recordsOf((await ask('GET', '/artifacts'))['list'])
  const [first] = await artifact()
  fillFolder(dirname(asText(first?.path)))
  // Lists what lies in the artifacts folders of both projects. They are made if missing, since
  // reading a folder that isn't there would throw.
  const folders = () =>
    homes.flatMap((home) => {
      const place = join(home, 'artifacts')
      mkdirSync(place, { recursive: true })
      return readdirSync(place).map((name) => join(place, name))
    })

  for (let at = 0; at < KILLS; at += 1) {
    // Goes to Rye in even rounds and back in odd ones. As the move is completed at the end of a
    // round, the next one starts from the other project.
    const project = at % 2 === 0 ? 'Rye' : 'general'
    const move = () => ask('POST', '/conversations/task-1/move', { project })
    await cutOff(server, move)
    const found = await artifact()
    expect(found).toHaveLength(1)
    const folder = dirname(asText(found[0]?.path))
    expect(isWhole(folder)).toBe(true)
    // Remains of the other copy may go shortly after the restart, so this waits until the folder
    // the server names is the sole one.
    await expect.poll(folders).toEqual([folder])
    // Asking for the same move again has to work whether the kill came before, during or after it.
    expect(await move()).toMatchObject({ project })
    expect(await artifact()).toMatchObject([{ projectName: project }])
  }
})

test('a side that was becoming a task can still become one, with all its files', async () => {
  const server = await startServer(SPEED)
  const { ask } = server
  const general = await pathOf(server, 'general')
  for (let at = 0; at < KILLS; at += 1) {
    const title = `Bread ${at}`
    const made = await ask('POST', '/comparisons', {
      title,
      sides: [{ model: 'one' }, { model: 'two' }],
    })
    const [side] = recordsOf(made['sides'])
    const id = asText(made['id'])
    // The files are put straight into the folder of side a, so carrying on has something to move.
    fillFolder(join(general, '../../server/sides', `${id}-a`))
    const carryOn = () =>
      ask('POST', `/comparisons/${id}/sides/a/continue`, {
        projectId: 'general',
        modelLabel: 'One',
      })
    await cutOff(server, carryOn)
    // The id is the one the side had before the kill, so a repeated attempt must not make a second
    // task.
    expect(await carryOn()).toEqual({ conversationId: side?.conversationId, carriedAll: true })
    // With the comparison gone, the task and its folder have to stand by themselves.
    await ask('DELETE', `/comparisons/${id}`)
    const tasks = recordsOf((await ask('GET', '/conversations'))['conversations'])
    expect(tasks.filter((task) => task.title === title)).toHaveLength(1)
    // Bread 1 would also match Bread 10, but round 1 is checked before that one exists, so the
    // prefix is enough.
    const folders = readdirSync(general).filter((name) => name.startsWith(title))
    expect(folders).toHaveLength(1)
    expect(isWhole(join(general, folders[0] ?? ''))).toBe(true)
  }
})
