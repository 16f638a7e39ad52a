/*
 * Takes one issue of a practice repository through the whole delivery: files are reviewed,
 * committed and put into a draft pull request, a failing check is repaired, the pull request is
 * merged and the issue closed. The preparation speaks to the local API from within the page, and
 * the rest mostly clicks like a person. beginTask hands back the link to the issue, which the last
 * assertion needs again. The steps build on each other's state, so their order can't be changed.
 */
import { execFileSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type JsonRecord, recordsOf } from '../../shared/json'
import { type JourneyApp, journey } from './tools/app'

/** Asks the local server as the page does. */
function ask(app: JourneyApp, path: string, body?: object, method = 'POST'): Promise<JsonRecord> {
  // Read from the log at each call, so nothing has to be passed on when the app starts on another
  // port.
  const port = /on port (\d+)/.exec(app.log())?.[1] ?? ''
  const headers = { 'Content-Type': 'application/json' }
  // Without a body the method is dropped as well, and fetch falls back to GET. A POST therefore
  // needs a body, if only an empty object.
  const sent = body ? { method, headers, body: JSON.stringify(body) } : {}
  // Both arguments become literals in the source that the page evaluates, joined by a comma. The
  // body is encoded twice: once as the text the server receives, once as a string within that
  // source.
  const words = [`http://127.0.0.1:${port}/api/v1${path}`, sent].map((one) => JSON.stringify(one))
  return app.evaluate(`fetch(${words.join()}).then((answer) => answer.json())`)
}

/** A task about an issue of the practice bakery, whose tests fail. */
async function beginTask(app: JourneyApp) {
  // The name is sent empty, and the one in the answer is used from here on. Later requests find
  // the connection by it.
  const { name } = await ask(app, '/connectors/connections/validate-and-save', {
    connector_id: 'github',
    method: 'fine-grained-pat',
    name: '',
    values: { api_key: 'any', user_label: 'Mara' },
  })
  const on = { provider: 'github', connection_name: name }
  const [issue] = recordsOf((await ask(app, '/coding/work-items/search', on))['items'])
  const link = { ...on, url: issue?.['url'] }
  const listed = await ask(app, `/coding/github/repositories?connection_name=${String(name)}`)
  const [repository] = recordsOf(listed['items'])
  const resource = { id: 'bakery', name: 'bakery', kind: 'repository' }
  const project = await ask(app, '/coding/projects', {
    name: 'Bakery',
    connections: [{ provider: 'github', name, label: 'Mara' }],
    resources: [{ ...resource, source_url: repository?.['clone_url'] }],
  })
  // The prompt is also what the task is called in the list, where the test clicks it later. The
  // source context ties the task to the issue.
  await ask(app, '/coding/sessions', {
    project_id: project['id'],
    prompt: '/notes',
    engine_id: 'practice',
    permission_mode: 'full_access',
    source_contexts: [await ask(app, '/coding/source-context', link)],
  })
  return link
}

/** What the person decides on the way: a note, a file that stays as it was, and who commits. */
async function reviewFiles(app: JourneyApp) {
  const [task] = recordsOf((await ask(app, '/coding/sessions', undefined, 'GET'))['items'])
  const folder = String(task?.['workspace_path'])
  const git = (...words: readonly string[]) =>
    execFileSync('git', words, { cwd: folder }).toString()
  await app.see('> /notes')
  await app.click('README.md')
  await app.click('Discard changes to README.md')
  await app.click('Discard changes')
  await app.see('1 changed file')
  // Two question marks are Git's sign for an untracked file. README.md is missing from the list,
  // so discarding has really restored it on disk.
  expect(git('status', '--short')).toBe('?? PROJECT-NOTES.md\n')

  await app.click('[aria-label="Select 3"]')
  await app.click('Ask Codex')
  await app.click('[aria-label="Review note for PROJECT-NOTES.md"]')
  await app.type('Nobody needs my own words here')
  await app.press('Control+Enter')
  await app.see('I took line 3 out of')
  await app.notSee('> /notes')

  await app.click('Deliver')
  await app.click('[aria-label="Commit message"]')
  await app.type('Notes for newcomers')
  await app.click('Commit 1 repository')
  await app.see('Git needs to know who you are')
  await app.click('Name for Git commits')
  await app.type('Mara')
  await app.click('Email for Git commits')
  await app.type('mara@example.com')
  await app.click('Save and commit')
  await app.see('Create 1 draft pull request')
  // Reads the author from the commit itself: the identity typed into the form must have reached
  // Git, not just the page.
  expect(git('log', '-1', '--format=%an <%ae>')).toBe('Mara <mara@example.com>\n')
}

/** Tests take their time on the other side, too. */
async function refreshUntil(app: JourneyApp, words: string): Promise<void> {
  const isThere = `document.body.textContent.includes(${JSON.stringify(words)})`
  // The words are looked for before each click, so nothing is pressed if they are there already.
  // After 60 rounds, at least a minute of waiting, the loop gives up and the last look below
  // decides.
  for (let times = 0; times < 60 && !(await app.evaluate(isThere)); times += 1) {
    await app.click('Refresh pull requests')
    await wait(1000)
  }
  await app.see(words)
}

/** The button of a dialog can be called like the one that opened it. */
async function confirm(app: JourneyApp, question: string, name: string): Promise<void> {
  await app.see(question)
  // The search stays within dialogs and takes the last button whose text is exactly the name. A
  // script's click doesn't wait for anything, which is why the question must be visible first.
  await app.evaluate(`[...document.querySelectorAll('[role="dialog"] button, dialog button')]
    .findLast(({ textContent }) => textContent === ${JSON.stringify(name)}).click()`)
}

test('a change goes from an issue to the main branch, and a failing check is mended', async () => {
  const env = { BRISEL_AGENT_SPEED: '20' }
  await journey('code-delivery', { isSetUp: true, env }, async (app) => {
    await app.see('Model Router')
    const link = await beginTask(app)
    await app.click('Code')
    await app.click('/notes')
    await app.click('Short')
    await app.click('Continue')
    await app.see('The notes are in')
    await app.click('Review')
    await reviewFiles(app)
    await app.click('Create 1 draft pull request')
    await app.click('Create drafts')

    // The failure has to be on the page before the automation is switched on, as the test is about
    // mending a check that has already failed.
    await refreshUntil(app, 'Checks failing')
    await app.click('Automation')
    await app.click('Fix failing checks')
    await app.press('Escape')
    await app.see('All tests pass.')
    await refreshUntil(app, 'Checks passing')
    await app.click('Mark ready')
    await confirm(app, 'removes draft status', 'Mark ready')
    await app.see('Ready to merge')
    await app.click('Merge')
    await app.click('Merge pull request')
    await app.see('All pull requests are merged.')

    await app.click('Post update')
    await app.type('The thirteenth roll is free again.')
    await app.click('Post to GitHub')
    await app.see('Post another')
    await app.click('Complete issue')
    await confirm(app, 'Its discussion and history', 'Complete issue')
    await app.see('Completed')
    // Asks for the same issue as at the start. Just the state is compared; other fields of the
    // answer may differ.
    expect(await ask(app, '/coding/source-context', link)).toMatchObject({ state: 'closed' })
  })
})
