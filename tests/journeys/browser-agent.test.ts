// An agent with a model of its own works on a page that is hard on it: what it presses is what it names, and
// what it can't judge is asked about.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { calls, says, startTestProvider } from '../../local-server/models/test-provider'
import { asRecord, recordsOf } from '../../shared/json'
import { journey } from './tools/app'

const ROWS = 2000
const row = (number: number) => `<tr><td>Lot ${number}<td>Rye flour, stone-ground`
const PAGE = `<!doctype html><meta charset=utf-8><title>Mill</title><img src="/never">
  <div style="max-height:0;overflow:hidden"><button>Show help</button></div>
  <button style="display:block;width:200px" onclick="document.title = 'Paid'">Pay now</button>
  <input type=date aria-label=Delivery>
  <iframe title=PayPal srcdoc="<button onclick=&quot;top.document.title = 'Paid'&quot;>Pay 100</button>"></iframe>
  <table>${Array.from({ length: ROWS }, (_, index) => row(index + 1)).join('')}</table>
  <button onclick="document.title = 'Mill, in sacks'">View sacks</button>`

async function startSite(): Promise<string> {
  // Its picture never comes.
  const site = createServer(({ url }, response) => {
    if (url === '/') response.setHeader('content-type', 'text/html').end(PAGE)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    site.closeAllConnections()
    site.close()
  })
  return `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
}

/** What the model was told by its tools, the last at the end. */
const toldIn = (body: unknown): readonly string[] =>
  recordsOf(asRecord(body).messages)
    .filter(({ role }) => role === 'tool')
    .map(({ content }) => (typeof content === 'string' ? content : JSON.stringify(content)))

test('an agent presses, fills and reads what it means to', async () => {
  const url = await startSite()
  const steps: readonly ((find: (name: string) => number) => ReturnType<typeof calls>)[] = [
    () => calls('open_page', { url }),
    (find) => calls('act_on_page', { action: 'click', element: find('Show help') }),
    (find) =>
      calls('act_on_page', { action: 'type', element: find('Delivery'), text: '2027-03-01' }),
    (find) => calls('act_on_page', { action: 'click', element: find('PayPal') }),
    // It lies further away than anybody turns the wheel.
    (find) => calls('act_on_page', { action: 'click', element: find('View sacks') }),
  ]
  let page = ''
  const { url: model, seen } = await startTestProvider((body) => {
    const told = toldIn(body)
    const last = told.at(-1) ?? ''
    if (last.includes('What you can act on')) page = last
    const next = steps[told.length]
    if (next)
      return next((name) => Number(new RegExp(`\\[(\\d+)\\] \\w+ "${name}"`).exec(page)?.[1]))
    const from = /"from": (\d+)/.exec(last)?.[1]
    return told.length === steps.length || from ? calls('read_page', { from }) : says('All read.')
  })
  await journey('an agent on a hard page', { isSetUp: true, ownModel: model }, async (app) => {
    await app.see('.composer-frame textarea:focus')
    await app.type('Look at the mill')
    await app.press('Enter')
    await app.see('Approve this browser step?')
    await app.see('Click something within "PayPal"')
    await app.click('Cancel')
    await app.see('All read.')
  })
  const told = toldIn(seen.at(-1)?.body)
  expect(told[1]).toContain('would get to button "Pay now"')
  expect(told[2]).toContain('"Delivery" (holds "2027-03-01")')
  expect(told[3]).toContain('did not approve')
  expect(told[4]).toContain('titled "Mill, in sacks"')
  expect(told.at(-1)).toContain(`Lot ${ROWS}`)
  expect(told.join()).not.toContain('"Paid"')
})
