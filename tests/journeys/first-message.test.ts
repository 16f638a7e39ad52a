// The road that everything else joins: a fresh machine, the first run, a message, the agent's answer.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { ENDLESS, setUpOwnModel, startModelServer } from './tools/model-server'

const COMPOSER = '.composer-frame textarea'
const row = (title: string) => `[data-task-row][title="${title}"]`
/** The agent may have read it before anybody sees that it has only arrived. */
const ARRIVED_ADDON = '.addon-row:is([data-addon-state=added], [data-addon-state=read])'

/** The composer has the focus on every screen: nothing has to be pressed first. */
async function write(app: JourneyApp, message: string): Promise<void> {
  await app.see(`${COMPOSER}:focus`)
  await app.type(message)
  await app.press('Enter')
}

async function startTask(app: JourneyApp, message: string): Promise<void> {
  await app.press('Control+n')
  await app.see('Create slides')
  await write(app, message)
}

/** Opens the menu of a task in the sidebar, and picks something there. */
async function pick(app: JourneyApp, title: string, action: string): Promise<void> {
  await app.click(`.task-row:has([title="${title}"]) .task-row-menu`)
  await app.click(action)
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

// --- The steps, in the order in which a person takes them --------------------------------------

async function talk(app: JourneyApp): Promise<void> {
  await write(app, 'Which bread keeps longest?\n\nWe have rye and spelt.')
  await app.see('That was question 1.')
  // Its title is the server's now.
  await app.see(row('Which bread keeps longest?'))
  await write(app, 'And for a picnic?')
  await app.see('That was question 2.')
}

async function letItMakeAPage(app: JourneyApp): Promise<void> {
  await startTask(app, '/scenario page')
  await app.see('Working for')
  await app.see('Web page')
  await app.see('Nordlicht Bakery')
  await addFile(app, 'allergens.txt')
  await app.see('allergens.txt')
  await write(app, '/scenario hello')
  await app.see('.user-turn-attachments')
  await app.see('Hello!')
}

async function answerItsQuestion(app: JourneyApp): Promise<void> {
  await startTask(app, '/scenario question')
  await app.click('By team')
  await app.see('Here is the report.')
}

async function addSomethingAndReload(app: JourneyApp): Promise<void> {
  await startTask(app, '/scenario long')
  await app.see('Stop generation')
  await write(app, 'Mind the sesame')
  await app.click('Add to current task')
  await app.see(ARRIVED_ADDON)
  await app.reload()
  // It is still at work.
  await app.click(row('/scenario long'))
  await app.see('Stop generation')
  await app.see('Mind the sesame')
  await app.see('All labels are checked.')
  await app.see('Mind the sesame')
}

async function stopIt(app: JourneyApp): Promise<void> {
  await startTask(app, ENDLESS)
  await app.click('Stop generation')
  await app.see('Stopped.')
}

async function keepOrder(app: JourneyApp): Promise<void> {
  await pick(app, '/scenario question', 'Rename')
  await app.type('The order of the report')
  await app.press('Enter')
  await app.see('The order of the report')
  // The task that was open before.
  await app.see('Stopped.')
  await pick(app, 'The order of the report', 'Pin')
  await app.see('Pinned')
}

async function findItAgain(app: JourneyApp): Promise<void> {
  await app.see('Pinned')
  await app.click('[aria-label="Search"]')
  await app.see('[role="dialog"] input')
  await app.type('picnic')
  await app.see('[role=option]')
  await app.press('Enter')
  await app.see('That was question 2.')
  await app.click(row('/scenario long'))
  await app.see('All labels are checked.')
  await app.press('Control+k')
  await app.see('[role="dialog"] input:focus')
  await app.type('Nordlicht')
  await app.see('Artifacts')
  await app.press('Enter')
  await app.see('.artifact-viewer')
  await app.press('Escape')
  await app.notSee('.artifact-viewer')
  // It lay over the task that made it.
  await app.see('allergens.txt')
}

async function deleteATask(app: JourneyApp): Promise<void> {
  await pick(app, 'The order of the report', 'Delete')
  await app.see('Delete this task?')
  await app.press('Enter')
  // What lies under a dialog can't be seen.
  await app.notSee('Delete this task?')
  await app.notSee('The order of the report')
  expect(await app.evaluate('document.querySelectorAll("[data-task-row]").length')).toBe(4)
}

test(
  'from a fresh machine to an answer, and back to it the next day',
  { timeout: 240_000 },
  async () => {
    const home = await mkdtemp(join(tmpdir(), 'brisel-road-'))
    onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
    const modelServer = await startModelServer()
    // Slow enough that it still works when the page is back after a reload.
    const env = { BRISEL_AGENT_SPEED: '3' }

    await journey('first message', { home, env }, async (app) => {
      await setUpOwnModel(app, modelServer)
      await talk(app)
      await letItMakeAPage(app)
      await answerItsQuestion(app)
      await addSomethingAndReload(app)
      await stopIt(app)
      await keepOrder(app)
    })
    await journey('next day', { home }, async (app) => {
      await findItAgain(app)
      await deleteATask(app)
    })
  },
)

test('with a provider’s key, the model has the whole conversation', async () => {
  const key = 'sk-journey'
  const settings = {
    anthropic_base_url: await startModelServer(() => key),
    anthropic_api_key: key,
    planning_provider: 'anthropic',
  }
  await journey('own key', { isSetUp: true }, async (app) => {
    await app.evaluate(`fetch(\`http://127.0.0.1:\${vekkotron.serverPort}/api/v1/settings/\`, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json' },
      body: ${JSON.stringify(JSON.stringify({ values: settings }))},
    })`)
    await talk(app)
  })
})
