/** Where people write, beside the composer. */
import { execFileSync } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { JourneyApp } from './app'

interface Place {
  /** What is pressed on the way there. */
  readonly way: readonly string[]
  /** What comes late and moves the last of it down. */
  readonly above?: string
  /** A button that opens the field, unless what was begun there has opened it. */
  readonly opener?: string
  readonly field: string
}
type Places = Readonly<Record<string, Place>>

/** These are there from the first day. */
export const FIRST_PLACES: Places = {
  'a new project': {
    way: ['Brisel', 'Projects', 'New project'],
    field: '[placeholder^="Tell the agent"]',
  },
  'a new skill': {
    way: ['Brisel', 'Skills library', 'Write your first skill'],
    field: '.skill-editor-texts textarea',
  },
  'a schedule': {
    way: ['Brisel', 'Scheduled Tasks', 'Schedule your first task'],
    field: '.modal textarea',
  },
  'a new coding task': { way: ['Code', 'New code task'], field: '.code-new textarea' },
}

const doc = { way: ['Brisel', '.nav-row[title="/scenario doc"]', '[aria-label^="Open doc"]'] }
const page = { way: ['Brisel', '.nav-row[title="/scenario page"]', '.chat-artifact-title'] }
const code = { way: ['Code', '.nav-row[title^="/sample"]'] }

/** These need what `prepareWriting` makes. */
export const LATER_PLACES: Places = {
  'a document': { ...doc, field: '.doc-text--paragraph .doc-editable' },
  'a cell': { ...doc, field: '.doc-table td:not(.is-fixed) .doc-editable' },
  'a title': { ...doc, field: '.doc-title-text' },
  'a page': {
    // The agent's answers speak of "Live edit", too.
    way: [...page.way, '[aria-label="Live edit"]'],
    opener: 'Source code',
    field: '.artifact-source-textarea',
  },
  'a comment': { ...page, opener: 'Comments', field: '[placeholder^="Add a comment"]' },
  'a change to a page': { ...page, field: '.quick textarea' },
  instructions: {
    way: ['Brisel', 'Projects', 'General', 'Instructions'],
    above: '.rail [aria-label="Artifact actions"]',
    opener: 'Edit',
    field: '.modal textarea',
  },
  'a memory': { way: ['Brisel', 'Memories', 'Rules'], opener: 'Edit', field: '.screen textarea' },
  'a comparison': { way: ['Brisel', 'Compare Models'], field: '.versus-text' },
  'a coding skill': {
    way: ['Code', 'Skills'],
    opener: 'Add personal skill',
    field: '.modal textarea',
  },
  'a coding task': { ...code, field: '.code-composer textarea' },
  'a review': { way: [...code.way, 'Review'], opener: 'Ask Codex', field: '.note-box textarea' },
}

/** Puts the caret behind what stands there. */
export async function goWriting(app: JourneyApp, place: Place): Promise<void> {
  const { way, above, opener, field } = place
  // What stood beside the last page would be closed by a press on it.
  await app.evaluate(`localStorage.removeItem('brisel.artifactViewer.layers.v1')`)
  for (const press of way) {
    if (above && press === way.at(-1)) await app.see(above)
    await app.click(press)
  }
  if (opener) {
    const isOpen = `document.querySelector(${JSON.stringify(field)}) !== null ||
      [...document.querySelectorAll('button')]
        .findLast((one) => (one.ariaLabel ?? one.textContent).startsWith(${JSON.stringify(opener)}))
        ?.click()`
    await expect.poll(() => app.evaluate(isOpen), { interval: 500, timeout: 60_000 }).toBe(true)
  }
  await app.click(field)
  await app.press('Control+End')
}

/** A document and a page that the agent has made, a coding task, and something that it remembers. */
export async function prepareWriting(app: JourneyApp): Promise<void> {
  const repository = join(app.home, 'ferry')
  const git = (...words: readonly string[]) => execFileSync('git', words, { cwd: repository })
  await mkdir(repository)
  git('init', '--quiet')
  git('-c', 'user.name=M', '-c', 'user.email=m@example.com', 'commit', '-qm', '1', '--allow-empty')
  const ask = (method: string, path: string, body: object) =>
    app.evaluate(`fetch('http://127.0.0.1:' + vekkotron.serverPort + '/api/v1${path}', {
      method: '${method}',
      headers: { 'Content-Type': 'application/json' },
      body: ${JSON.stringify(JSON.stringify(body))},
    }).then(({ ok }) => ok)`)
  await ask('PUT', '/memory/', { scope: 'global', category: 'rules', content: 'Write in Welsh' })
  const begun = { path: repository, prompt: '/sample', engine_id: 'practice' }
  await ask('POST', '/coding/sessions', { ...begun, permission_mode: 'full_access' })
  for (const [scene, end] of [
    ['doc', 'The note is open beside the chat.'],
    ['page', 'Here is the page for the bakery'],
  ] as const) {
    await app.click('New task')
    await app.click('.composer-frame textarea')
    await app.type(`/scenario ${scene}`)
    await app.press('Enter')
    await app.see(end)
  }
  await app.click('Code')
  await app.click('.nav-row[title^="/sample"]')
  await app.see('and all tests pass')
  await app.click('Brisel')
}
