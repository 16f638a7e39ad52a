import { setTimeout as wait } from 'node:timers/promises'
import type { DocBlock } from '../../../shared/documents/document'
import type { JourneyApp } from '../../journeys/tools/app'

export const PAINTED = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))'

/** Until the page has nothing more to do. Answers for how long it has worked in all. */
export async function untilQuiet(app: JourneyApp): Promise<number> {
  let worked = await app.workedMs()
  for (let quiet = 0; quiet < 3;) {
    await wait(300)
    const now = await app.workedMs()
    quiet = now - worked < 10 ? quiet + 1 : 0
    worked = now
  }
  return worked
}

/** What the page's own thread does for something, and for all that follows from it. */
export async function workOf(app: JourneyApp, work: () => Promise<void>): Promise<number> {
  const before = await untilQuiet(app)
  await work()
  return (await untilQuiet(app)) - before
}

/** Writes these blocks into the document that the agent made last, in place of all that stood there. */
const FILL = `async (blocks) => {
  const api = 'http://127.0.0.1:' + vekkotron.serverPort + '/api/v1'
  const [{ id }] = await (await fetch(api + '/artifacts/')).json()
  const path = api + '/docs/local/' + id
  const { doc } = await (await fetch(path)).json()
  const target = doc.tabs[0].blocks.map((block) => block.id)
  const ops = [{ op: 'insert', position: 'start', blocks }, { op: 'delete', target }]
  const headers = { 'Content-Type': 'application/json' }
  const body = JSON.stringify({ ops, clientId: 'client_bench' })
  const answer = await fetch(path + '/ops', { method: 'POST', headers, body })
  if (!answer.ok) throw new Error(await answer.text())
}`

const CARD = '.chat-main [aria-label^="Open doc"]'

/** Opens a document of these blocks beside its task. Answers what that cost the page. */
export async function openMadeDocument(
  app: JourneyApp,
  blocks: readonly DocBlock[],
): Promise<number> {
  const hasDocument = await app.evaluate<boolean>(`document.querySelector('${CARD}') !== null`)
  if (!hasDocument) {
    await app.type('/scenario doc')
    await app.press('Enter')
    await app.see('The note is open beside the chat.')
  }
  await app.click('Close doc')
  await untilQuiet(app)
  await app.evaluate(`(${FILL})(${JSON.stringify(blocks)})`)
  await untilQuiet(app)
  return workOf(app, async () => {
    await app.click(CARD)
    await app.see('.doc-page')
  })
}
