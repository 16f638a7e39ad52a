// The road that everything else joins: a fresh machine, the first run, a message, the agent's answer.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startModelServer } from './tools/model-server'

const COMPOSER = '.composer-frame textarea'
const row = (title: string) => `[data-task-row][title="${title}"]`

/** Opens the menu of a task in the sidebar, and picks something there. */
async function pick(app: JourneyApp, title: string, action: string): Promise<void> {
  await app.click(`.task-row:has([title="${title}"]) .task-row-menu`)
  await app.click(action)
}

/** The composer has the focus on every screen: nothing has to be pressed first. */
async function write(app: JourneyApp, message: string): Promise<void> {
  await app.see(`${COMPOSER}:focus`)
  await app.type(message)
  await app.press('Enter')
}

/** What the system's file dialog would bring. */
const addFile = (app: JourneyApp, name: string): Promise<void> =>
  app.evaluate(`(() => {
    const input = document.querySelector('input[type=file]')
    const chosen = new DataTransfer()
    chosen.items.add(new File(['Sesame, flour, salt'], ${JSON.stringify(name)}))
    input.files = chosen.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })()`)

async function newTask(app: JourneyApp): Promise<void> {
  await app.press('Control+n')
  await app.see('Create slides')
}

async function firstRun(app: JourneyApp, modelServer: string): Promise<void> {
  await app.click('Continue without an account →')
  await app.click('Custom')
  await app.click('http://127.0.0.1:11434/v1')
  await app.type(modelServer)
  await app.click('Enter model name...')
  await app.type('small-model')
  await app.click('Connect')
  await app.see('SETUP COMPLETE!')
  await app.see('No tasks yet')
}

test('from a fresh machine to an answer, and back to it the next day', async () => {
  const home = await mkdtemp(join(tmpdir(), 'brisel-road-'))
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
  const modelServer = await startModelServer('Rye keeps longer than wheat.')

  await journey('first message', { home }, async (app) => {
    await firstRun(app, modelServer)
    await write(app, 'Which bread keeps longest?')
    await app.see('Rye keeps longer than wheat.')

    // The agent makes a page, step by step, and reads a file for the next question.
    await newTask(app)
    await write(app, '/scenario page')
    await app.see('index.html')
    await app.see('Nordlicht Bakery')
    await addFile(app, 'allergens.txt')
    await app.see('allergens.txt')
    await write(app, '/scenario hello')
    await app.see('.user-turn-attachments')
    await app.see('Hello!')

    // The agent asks, and the answer is a press away.
    await newTask(app)
    await write(app, '/scenario question')
    await app.click('By team')
    await app.see('The report will follow that order.')

    await pick(app, '/scenario question', 'Rename')
    await app.type('The order of the report')
    await app.press('Enter')
    await pick(app, 'The order of the report', 'Pin')
    await app.see('Pinned')

    // What is added while the agent works reaches it, and a reload loses nothing.
    await newTask(app)
    await write(app, '/scenario long')
    await app.see('Stop generation')
    await write(app, 'Mind the sesame')
    await app.see('Mind the sesame')
    await app.reload()
    await app.click(row('/scenario long'))
    await app.see('All labels are checked.')
    await app.see('Mind the sesame')

    await newTask(app)
    await write(app, '/scenario long')
    await app.click('Stop generation')
    await app.see('Stopped.')
  })

  await journey('next day', { home }, async (app) => {
    await app.see('Pinned')
    await app.click('[aria-label="Search"]')
    await app.see('Recent tasks')
    await app.type('keeps')
    await app.see('[role=option]')
    await app.press('Enter')
    await app.see('Rye keeps longer than wheat.')

    await pick(app, 'The order of the report', 'Delete')
    await app.see('Delete this task?')
    await app.press('Enter')
    await app.notSee('The order of the report')
    expect(await app.evaluate('document.querySelectorAll("[data-task-row]").length')).toBe(4)
  })
})
