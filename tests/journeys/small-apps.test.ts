// Small apps that remember what people enter, as models write them who know nothing of this app.
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startEditingModel } from './tools/editing-model'

const FOLDER = join(import.meta.dirname, 'small-apps')
const FRAME = '.artifact-viewer .page-frame'

async function readApps(): Promise<Readonly<Record<string, string>>> {
  const names = await readdir(FOLDER)
  const apps = names.map(async (name) => [name, await readFile(join(FOLDER, name), 'utf8')])
  return Object.fromEntries(await Promise.all(apps)) as Record<string, string>
}

/** Hears the page in the viewer: when it can be seen, and what it shows once somebody has pressed it. */
const listen = (app: JourneyApp): Promise<void> =>
  app.evaluate(`addEventListener('message', ({ source, data }) => {
    if (source !== document.querySelector('${FRAME}')?.contentWindow) return
    if (data.type === 'size') globalThis.isThere = true
    if (data.type === 'snapshot') globalThis.shown = data.snapshot.text
  })`)

/** A press that meets a page on its way out is never answered. */
async function whileItLoads(app: JourneyApp, act: () => Promise<void>): Promise<void> {
  await app.evaluate('void (globalThis.isThere = false)')
  await act()
  await expect.poll(() => app.evaluate('globalThis.isThere'), { timeout: 30_000 }).toBe(true)
}

async function shown(app: JourneyApp): Promise<string> {
  await app.evaluate('void (globalThis.shown = "")')
  // On a busy machine the page may not take a press yet.
  const press = async () => {
    await app.click(FRAME)
    await wait(500)
    return app.evaluate('globalThis.shown')
  }
  await expect.poll(press, { timeout: 30_000 }).not.toBe('')
  return app.evaluate('globalThis.shown')
}

const open = (app: JourneyApp): Promise<void> =>
  whileItLoads(app, () => app.click('.chat-artifact-title'))

async function make(app: JourneyApp, name: string): Promise<void> {
  await app.press('Control+n')
  await app.see('Create slides')
  await app.type(`Make ${name} please`)
  await app.press('Enter')
  await app.see('That is done.')
  await open(app)
}

async function close(app: JourneyApp): Promise<void> {
  await app.click('Close')
  await app.notSee('.artifact-viewer')
}

/** What each of them shows in the end. */
const ENTERED = {
  'habits.html': ['Read ten pages (1 of 7)'],
  'shopping.html': ['Bread', 'Salt', '2 things to buy'],
  'game.html': ['High score: 30'],
  'diary.html': ['Written: Rained all day'],
}

async function answerQuestions(app: JourneyApp): Promise<void> {
  await make(app, 'questions.html')
  expect(await shown(app)).toContain('Nothing asked')
  await app.press('Tab')
  // The page stands still until it has its answers.
  void app.press('Enter')
  await app.see('What is it called?')
  await app.type('ing')
  // The next question may come between the key's way down and its way up.
  void app.press('Enter')
  await app.see('Add Reading?')
  await app.press('Enter')
  await app.notSee('.page-question')
  expect(await shown(app)).toContain('Reading added')
  await close(app)
}

/** Its frame may do neither itself. */
async function saveAndCopy(app: JourneyApp): Promise<void> {
  await make(app, 'table.html')
  expect(await shown(app)).toContain('Nothing taken')
  await app.press('Tab')
  await app.press('Enter')
  const saved = () => readFile(join(app.home, 'home/Downloads/prices.csv'), 'utf8').catch(() => '')
  await expect.poll(saved, { timeout: 30_000 }).toBe('Bread,Price\nRye,4.80')
  expect(await shown(app)).toContain('Copied')
  await close(app)
}

async function useAll(app: JourneyApp): Promise<void> {
  await make(app, 'habits.html')
  expect(await shown(app)).toContain('No habits yet')
  await app.press('Tab')
  await app.type('Read ten pages')
  await app.press('Enter')
  for (const key of ['Tab', 'Tab', 'Enter']) await app.press(key)
  await close(app)

  await make(app, 'shopping.html')
  for (const item of ['Bread', 'Salt']) {
    await shown(app)
    await app.press('Tab')
    await app.type(item)
    // It sends its form, which loads it again.
    await whileItLoads(app, () => app.press('Enter'))
    expect(await shown(app)).toContain(item)
  }
  await close(app)

  // It saves only when it is closed.
  await make(app, 'diary.html')
  expect(await shown(app)).toContain('Nothing written yet')
  await app.press('Tab')
  await app.type('Rained all day')
  await close(app)

  await make(app, 'game.html')
  await shown(app)
  for (let jumps = 0; jumps < 3; jumps += 1) await app.press('Space')
}

async function seeAll(app: JourneyApp): Promise<void> {
  for (const [name, texts] of Object.entries(ENTERED)) {
    await app.click(`[data-task-row][title="Make ${name} please"]`)
    await open(app)
    const text = await shown(app)
    for (const one of texts) expect(text).toContain(one)
    await close(app)
  }
}

test('what fails in a page that the person has opened reaches the model', async () => {
  const broken = '<!doctype html><button onclick="addEntry()">Add</button>'
  const { address, asked } = await startEditingModel({ 'broken.html': broken })
  await journey('a broken app', { isSetUp: true, ownModel: address }, async (app) => {
    await listen(app)
    await make(app, 'broken.html')
    await shown(app)
    await app.press('Tab')
    await app.press('Enter')
    await app.see('.preview-errors-button')
    await close(app)
    await app.click('.composer-frame textarea')
    await app.type('Add does nothing')
    await app.press('Enter')
    await expect.poll(() => asked.at(-1)).toContain('Add does nothing')
    expect(asked.at(-1)).toContain('addEntry is not defined')
  })
})

test('what fails in a small app within an answer reaches the model, too', async () => {
  await journey('a broken app in an answer', { isSetUp: true }, async (app) => {
    await app.click('#root textarea')
    await app.type('/scenario widget')
    await app.press('Enter')
    await app.see('.artifact-inline-preview iframe')
    await app.see('Copy response')
    const files = await readdir(app.home, { recursive: true })
    const file = files.find((name) => name.endsWith('morning.html')) ?? ''
    await app.evaluate(`{
      const send = fetch
      globalThis.sent = ''
      globalThis.fetch = (address, request) => {
        if (String(address).endsWith('/responses')) globalThis.sent += request?.body
        return send(address, request)
      }
    }`)
    // The app may just be drawing what the agent wrote last. So it is read anew until it is broken.
    const breakIt = async () => {
      await writeFile(join(app.home, file), '<!doctype html><script>addEntry()</script>')
      // The browser begins no second load of an address that it is loading: it would show the old page.
      await app.evaluate(`new Promise((done) => {
        const frame = document.querySelector('.artifact-inline-preview iframe')
        const address = new URL(frame.src)
        address.searchParams.set('v', Date.now())
        frame.addEventListener('load', () => setTimeout(done, 500), { once: true })
        setTimeout(done, 10_000)
        frame.src = address
      })`)
      return app.evaluate(`Boolean(document.querySelector('.preview-errors-button'))`)
    }
    await expect.poll(breakIt, { timeout: 30_000 }).toBe(true)
    await app.click('.composer-frame textarea')
    await app.type('It stays empty')
    await app.press('Enter')
    await expect.poll(() => app.evaluate('globalThis.sent')).toContain('It stays empty')
    expect(await app.evaluate('globalThis.sent')).toContain('addEntry is not defined')
  })
})

test('a small app that saves only when it is closed does so when the whole app ends', async () => {
  const { address } = await startEditingModel(await readApps())
  const home = await mkdtemp(join(tmpdir(), 'brisel-small-apps-'))
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
  await journey('an open diary', { home, isSetUp: true, ownModel: address }, async (app) => {
    await listen(app)
    await make(app, 'diary.html')
    await shown(app)
    await app.press('Tab')
    await app.type('Rained all day')
    expect(await app.close()).toBe(0)
  })
  const files = await readdir(home, { recursive: true })
  const kept = files.find((name) => /page-content.[^/]+\.json$/.test(name)) ?? ''
  expect(await readFile(join(home, kept), 'utf8')).toContain('Rained all day')
})

test(
  'a habit tracker, a shopping list and a game keep what people did, also when all is killed',
  { timeout: 400_000 },
  async () => {
    const { address, asked } = await startEditingModel(await readApps())
    const home = await mkdtemp(join(tmpdir(), 'brisel-small-apps-'))
    onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
    await journey('small apps', { home, isSetUp: true, ownModel: address }, async (app) => {
      await listen(app)
      await answerQuestions(app)
      await saveAndCopy(app)
      await useAll(app)
      // Nobody's power fails at the very moment of a press.
      await wait(500)
      await app.crash()
    })
    // Nothing went wrong in them that the model was told to mend.
    expect(asked.join('')).not.toContain('These went wrong')
    await journey('small apps, the next day', { home }, async (app) => {
      await listen(app)
      await seeAll(app)
    })
  },
)
