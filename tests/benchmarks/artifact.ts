/*
 * Times two things in the App, each against a limit: opening a large page in the viewer, as a
 * multiple of the time a bare browser tab needs, and the longest stretch of work while two
 * versions of a page are compared. The agent first makes a page, and both measurements then
 * overwrite its index.html in the same folder, so their order matters. For the opening, the page
 * itself reports the moment it was drawn to a small local server. For the comparing, the worked
 * time of the App's thread is read again and again until the awaited element is there.
 */
import { once } from 'node:events'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../shell/browser/find-browser.mjs'
import { startApp, type JourneyApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import type { Measured } from './tools/page'
import { LONGEST_TASK_MS, valueAt } from './tools/tasks'

const ROUNDS = 7
const IMAGES = 20
const LINES = 5000
const SIZE = { width: 1200, height: 800 }

/** Hears from a page when its first picture is there. */
async function startListener() {
  // A report that comes while nobody waits ends here or in a promise that is already settled, and
  // so has no effect.
  let heard = (_at: number) => {}
  const server = createServer((request, response) => {
    // The path carries the page's own Date.now(), so "/1500" is heard as 1500. The time the
    // request takes to get here is therefore not counted.
    heard(Number(request.url?.slice(1)))
    response.writeHead(204).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    // Must be called before the page is opened, because it only hears reports that come
    // afterwards. The first one settles the promise, and a later call takes over the listening.
    next: () => new Promise<number>((resolve) => (heard = resolve)),
    close() {
      // Connections that a browser keeps open would otherwise hold up the end of the server.
      server.closeAllConnections()
      server.close()
    },
  }
}

/**
 * The number shifts the dots, so the files differ from one another: dot 3 of picture 2 stands at
 * 21 across and 41 down.
 */
const image = (at: number): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${Array.from(
    { length: 100 },
    (_, dot) => `<circle cx="${(dot * 7) % 100}" cy="${(dot * 13 + at) % 100}" r="3"/>`,
  ).join('')}</svg>`

/**
 * versionOf swaps the word "March" in this text, so a paragraph without it would leave the
 * versions equal.
 */
const paragraph = (at: number): string =>
  `<p>Paragraph ${at}: the market office decides on the stalls by the end of March.</p>`

/** 200 kB with 20 pictures beside it, which all have to be there. */
const page = (port: number): string => `<!doctype html><title>Large</title>
${Array.from({ length: IMAGES }, (_, at) => `<img src="${at}.svg" width="90" height="90">`).join('')}
${Array.from({ length: 2400 }, (_, at) => paragraph(at)).join('\n')}
<script>onload = () => requestAnimationFrame(() => setTimeout(() =>
  fetch('http://127.0.0.1:${port}/' + Date.now(), { mode: 'no-cors' })))</script>`

/** Answers with the folder of the page that the agent made. */
async function makePage(app: JourneyApp): Promise<string> {
  await setUp(app)
  await app.click('#root textarea')
  await app.type('/scenario page')
  await app.press('Enter')
  await app.see('Copy response')
  const files = await readdir(app.home, { recursive: true })
  const file = files.find((one) => one.includes('artifacts') && one.endsWith('index.html')) ?? ''
  return dirname(join(app.home, file))
}

async function measureOpening(app: JourneyApp, folder: string): Promise<Measured> {
  const listener = await startListener()
  // The page needs the port of the listener, so it can only be written once the server listens.
  await writeFile(join(folder, 'index.html'), page(listener.port))
  for (let at = 0; at < IMAGES; at += 1) await writeFile(join(folder, `${at}.svg`), image(at))
  const browser = await chromium.launch({ executablePath: findBrowser() })
  const [viewer, bare]: [number[], number[]] = [[], []]
  // Listens first and starts afterwards, so that a quick page is not missed. A start at 1000 and a
  // report of 1240 give 240 ms.
  const since = async (start: () => Promise<number>) => {
    const seen = listener.next()
    const started = await start()
    return (await seen) - started
  }
  // The card in the chat draws the new page, too, and does so now.
  await app.click('.chat-artifact-title')
  await app.see('.artifact-viewer')
  await app.click('[data-modal-close]')
  // Late reports of this first opening have to be over by now: one that came in after the first
  // next() would be taken for the end of round one.
  await wait(2000)
  for (let round = 0; round < ROUNDS; round += 1) {
    // The list is worked out from left to right, so the clock is read in the page just before the
    // click. The way of the command to the App is not part of the time.
    viewer.push(
      await since(() =>
        app.evaluate('[Date.now(), document.querySelector(".chat-artifact-title").click()][0]'),
      ),
    )
    // The first to tell may have been the picture in the chat, which shows the same page.
    await app.see('.artifact-viewer iframe')
    // The address has to be read while the viewer is open, as its frame goes away with it. The
    // bare tab then loads the very same page.
    const url = await app.evaluate<string>('document.querySelector(".artifact-viewer iframe").src')
    await app.click('[data-modal-close]')
    // The viewer has to be gone before the tab starts, or both would work at the same time.
    await app.notSee('.artifact-viewer')
    const tab = await browser.newPage({ viewport: SIZE })
    bare.push(
      await since(async () => {
        // The tab is already there when the clock is read, so only the loading counts. Waiting for
        // goto adds nothing, as the end is the time that the page reports.
        const now = Date.now()
        await tab.goto(url)
        return now
      }),
    )
    await tab.close()
  }
  await browser.close()
  listener.close()
  // Both sides are taken on the same machine in turns, so its speed largely cancels out: 300 ms
  // beside 240 ms is 1.25, which is within 1.5.
  return {
    name: 'a page of 200 kB with 20 pictures in the viewer, beside a bare tab',
    ratio: valueAt(0.5, viewer) / valueAt(0.5, bare),
    atMost: 1.5,
  }
}

/** What the App's thread did between two looks, at most, until something is seen. */
async function longestUntil(app: JourneyApp, isThere: string): Promise<number> {
  let longest = 0
  let before = await app.workedMs()
  for (let isDone = false; !isDone;) {
    // The look comes before the reading, so the work that brought the element is still counted.
    // Readings of 100, 130 and 190 give stretches of 30 and 60, and the answer is 60.
    isDone = await app.evaluate<boolean>(isThere)
    const now = await app.workedMs()
    longest = Math.max(longest, now - before)
    before = now
  }
  return longest
}

async function measureComparing(app: JourneyApp, folder: string): Promise<Measured> {
  // Each 25th line differs, which makes 200 changes spread over the 5,000 lines.
  const versionOf = (changed: string) =>
    Array.from({ length: LINES }, (_, at) =>
      at % 25 === 0 ? paragraph(at).replace('March', changed) : paragraph(at),
    ).join('\n')
  const open = async () => {
    await app.click('.chat-artifact-title')
    await app.see('Up to date')
  }
  await writeFile(join(folder, 'index.html'), versionOf('April'))
  await open()
  await app.click('[data-modal-close]')
  // By now index.html has held four contents in turn: the agent's page, the one from
  // measureOpening, April and May. "Revision 3" below counts on this, so another write before it
  // would change what is compared.
  await writeFile(join(folder, 'index.html'), versionOf('May'))
  await open()
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    await app.click('Compare with revision')
    await app.click('Revision 3')
    // A comparison has two stages, the marked page and then the diff under "Advanced". The worse
    // of the two stands for the round.
    const seen = await longestUntil(app, `document.querySelector('.change-nav') !== null`)
    await app.click('Advanced')
    longest.push(
      Math.max(seen, await longestUntil(app, `document.querySelector('.diff') !== null`)),
    )
    // The next round looks for the same elements, which have to be gone before it starts.
    await app.click('Close comparison')
  }
  return {
    name: "the App's longest tasks while two versions of 5,000 lines are compared, of what people feel",
    ratio: valueAt(0.5, longest) / LONGEST_TASK_MS,
    atMost: 1,
  }
}

export async function run(): Promise<readonly Measured[]> {
  const app = await startApp({ size: SIZE })
  try {
    const folder = await makePage(app)
    return [await measureOpening(app, folder), await measureComparing(app, folder)]
  } finally {
    // The App has to end before its home is removed, as it could still write there.
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
