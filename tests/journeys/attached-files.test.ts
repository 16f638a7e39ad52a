import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'

const FIELD = '.composer-frame textarea'

/** Chooses a file as the system's dialog would, in the part of the page that has this selector. */
const choose = (app: JourneyApp, place: string, name: string) =>
  app.evaluate(`(() => {
    const input = document.querySelector('${place} > input[type=file]')
    const chosen = new DataTransfer()
    chosen.items.add(new File(['Rent: 900'], '${name}', { type: 'text/plain' }))
    input.files = chosen.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })()`)

/** What the server has of each message of the person: its text and its files. */
const sent = (app: JourneyApp) =>
  app.evaluate<readonly string[]>(`(async () => {
    const api = 'http://127.0.0.1:' + vekkotron.serverPort + '/api/v1/conversations/'
    const read = async (path) => (await fetch(api + path)).json()
    const { conversations } = await read('?project=all&limit=20')
    const all = await Promise.all(conversations.map(({ id }) => read(id + '/items?limit=50')))
    return all.flatMap(({ items }) => items)
      .filter(({ role }) => role === 'user')
      .map(({ content, attachments = [] }) => [content, ...attachments.map(({ name }) => name)].join(', '))
  })()`)

test('files reach the agent with the next message, each message once', () =>
  journey('attached files', { isSetUp: true, size: { width: 1300, height: 800 } }, async (app) => {
    await app.click(FIELD)
    await app.type('The flat in the harbour')
    await app.press('Enter')
    await app.see('practice agent')
    await app.see('Worked for')

    for (const name of ['old.txt', 'contract.txt']) {
      await choose(app, '.rail-list:has([aria-label="Attach files to this task"])', name)
      await app.see(`Remove attachment: ${name}`)
    }
    // It leaves the message alone.
    await app.click('Remove attachment: old.txt')
    await app.notSee('Remove attachment: old.txt')
    await app.see('old.txt')
    await app.click(FIELD)
    await app.type('Read it')
    await app.press('Enter')
    await app.notSee('.attachment-chip-remove')
    await expect.poll(() => sent(app)).toContain('Read it, contract.txt')
    await app.see('old.txt')

    // Somebody looks at something else while a file goes up, comes back, and presses Enter again.
    await app.evaluate(`(() => {
      const send = window.fetch
      window.fetch = async (...request) => {
        if (String(request[0]?.url ?? request[0]).endsWith('/upload')) await new Promise((go) => (window.letGo = go))
        return send(...request)
      }
    })()`)
    await choose(app, '.composer', 'plan.txt')
    await app.see('Remove attachment: plan.txt')
    await app.click(FIELD)
    await app.type('And this')
    await app.press('Enter')
    await app.see('Stop generation')
    await app.click('New task')
    await app.notSee('Reply…')
    await app.click('The flat in the harbour')
    await app.see('Stop generation')
    await app.click(FIELD)
    await app.press('Enter')
    await app.evaluate('letGo()')
    await expect.poll(() => sent(app)).toContain('And this, plan.txt')
    await app.notSee('.attachment-chip-remove')
    await app.see('Worked for')
    expect((await sent(app)).toSorted()).toEqual([
      'And this, plan.txt',
      'Read it, contract.txt',
      'The flat in the harbour',
    ])
  }))
