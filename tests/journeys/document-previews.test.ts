// Files that office programs have written, in the frames that show them.
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Frame, Page } from 'playwright-core'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { withPage } from '../benchmarks/tools/page'
import { journey } from './tools/app'

const PREVIEW = 'iframe[name=brisel-document-preview]'

const fixture = (name: string): Buffer =>
  readFileSync(join(import.meta.dirname, 'document-previews', name))

/** Opens a file in the preview, and answers its frame or what is said in its place. */
async function open(page: Page, name: string, body: Buffer): Promise<Frame | string> {
  await page.route('**/files/*', (route) => route.fulfill({ body }))
  await page.evaluate(`show(${JSON.stringify(name)})`)
  await page.locator('.document-preview-loading').waitFor({ state: 'detached' })
  const note = page.locator('.document-preview-note')
  if (await note.count()) return (await note.textContent()) ?? ''
  const frame = await (await page.waitForSelector(PREVIEW)).contentFrame()
  return frame ?? 'no frame'
}

const textOf = (frame: Frame | string, selector: string): Promise<readonly string[]> =>
  typeof frame === 'string'
    ? Promise.resolve([frame])
    : frame.locator(selector).evaluateAll((found) => found.map((each) => each.textContent ?? ''))

test('spreadsheets, letters, slides and pages show as they are', async () => {
  await withPage('preview-page', 'show', async (page) => {
    const sheet = await open(page, 'budget.xlsx', fixture('budget.xlsx'))
    expect(await textOf(sheet, '.block tr:nth-of-type(10) td')).toContain('100300')
    expect(await textOf(sheet, '[role=tab]')).toEqual(['First half', 'Colours', '日本語の表'])
    await (sheet as Frame).locator('[role=tab]').nth(1).click()
    expect(await textOf(sheet, 'td[colspan="3"][rowspan="2"]')).toEqual(['merged 3x2'])

    const drawn = await open(page, 'charts.xlsx', fixture('charts.xlsx'))
    const [chart = ''] = await textOf(drawn, '[aria-label="Sales by month"]')
    // The file holds no values of its own for the chart: they stand in the cells.
    expect(chart).toContain('20,000')
    expect(chart).toContain('Knots')
    expect(await (drawn as Frame).locator('.drawing img').count()).toBe(1)

    const letter = await open(page, 'proposal.docx', fixture('proposal.docx'))
    const [first = ''] = await textOf(letter, '.paper')
    expect(first).toContain('A market stall for the summer')
    expect(first).toContain('日本語の文章です')

    const slides = await open(page, 'deck.pptx', fixture('deck.pptx'))
    expect(await textOf(slides, '.slide:has(table) td')).toEqual([
      'Month',
      'Sales',
      'June',
      '20,300',
      'x',
    ])

    const pages = await open(page, 'proposal.pdf', fixture('proposal.pdf'))
    expect((await textOf(pages, '.paper:first-child .text'))[0]).toContain('A market stall')
    const isDrawn = await (pages as Frame)
      .locator('canvas')
      .first()
      .evaluate((canvas) => {
        const { width, height } = canvas as HTMLCanvasElement
        const pixels = (canvas as HTMLCanvasElement)
          .getContext('2d')
          ?.getImageData(0, 0, width, height)
        return pixels?.data.some((part) => part < 100)
      })
    expect(isDrawn).toBe(true)
  })
})

const bomb = Buffer.from(zipSync({ 'word/document.xml': new Uint8Array(65 * 1024 * 1024) }))

test('what cannot be shown says why', async () => {
  await withPage('preview-page', 'show', async (page) => {
    const cases = [
      ['locked.pdf', fixture('locked.pdf'), 'uses something the preview does not support'],
      ['broken.pdf', Buffer.from('%PDF-1.4 nonsense'), "can't be read"],
      ['broken.xlsx', fixture('budget.xlsx').subarray(0, 4000), "can't be read"],
      ['other.pptx', Buffer.from(zipSync({ a: strToU8('b') })), "can't be read"],
      ['bomb.docx', bomb, 'a part of the file unpacks to more than 64 MiB'],
      ['huge.pdf', Buffer.alloc(32 * 1024 * 1024 + 1), 'larger than 32 MiB'],
    ] as const
    for (const [name, body, reason] of cases) {
      expect([name, await open(page, name, body)]).toEqual([name, expect.stringContaining(reason)])
    }
  })
})

/** All that a script in a document could try to get out, or into the app. */
const hostile = (address: string): string => `
  const tries = [
    () => fetch('${address}/fetch'),
    () => navigator.sendBeacon('${address}/beacon'),
    () => new WebSocket('${address.replace('http', 'ws')}/socket'),
    () => new EventSource('${address}/events'),
    () => { new Image().src = '${address}/image' },
    () => document.body.append(Object.assign(document.createElement('iframe'), { src: '${address}/frame' })),
    () => document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: '${address}/style' })),
    () => document.head.append(Object.assign(document.createElement('link'), { rel: 'prefetch', href: '${address}/prefetch' })),
    () => new Worker('${address}/worker'),
    () => import('${address}/import'),
    () => window.open('${address}/window'),
    () => { const form = document.body.appendChild(document.createElement('form')); form.action = '${address}/form'; form.submit() },
    () => { top.location.href = '${address}/top' },
    () => parent.vekkotron.checkInstall(),
    () => parent.document.body.remove(),
    () => localStorage.setItem('a', 'b'),
    () => { location.href = '${address}/self' },
  ]
  for (const attempt of tries) { try { Promise.resolve(attempt()).catch(() => {}) } catch {} }
  parent.postMessage('tried all', '*')
`

test('a document whose script runs wild reaches neither the app nor the network', async () => {
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(request.url ?? '')
    response.end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { previewFramePolicy } =
    await import('../../renderer/brisel/components/document-preview/frame-document')
  const script = hostile(address)
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(script))
  const policy = previewFramePolicy(Buffer.from(hash).toString('base64'))
  const document = `<meta http-equiv="Content-Security-Policy" content="${policy}"><body><script>${script}</script>`
  try {
    await journey('hostile document', {}, async (app) => {
      await app.see('Create a free account')
      const before = await app.evaluate<string>('location.href')
      // A frame may ask for its next page before anybody watches it: not each time, so several try.
      for (let round = 0; round < 10; round += 1) {
        const said = await app.evaluate(`{
          const frame = globalThis.document.createElement('iframe')
          frame.name = 'brisel-document-preview'
          frame.sandbox = 'allow-scripts'
          frame.srcdoc = ${JSON.stringify(document)}
          globalThis.document.body.append(frame)
          new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data)))
        }`)
        expect(said).toBe('tried all')
      }
      await wait(2000)
      expect(await app.evaluate('location.href')).toBe(before)
      await app.see('Create a free account')
    })
    expect(asked).toEqual([])
  } finally {
    server.close()
  }
})
