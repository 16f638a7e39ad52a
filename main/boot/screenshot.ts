import { writeFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow, View } from '../../shell/types'
import { awaitBootSettled } from '../server/boot-gate'

const LOOK_AGAIN_MS = 300
/** For a busy machine, which may be slow to load and to draw the first time. */
const PATIENCE_MS = 30_000
/** Something on the screen may move for ever. */
const SETTLE_CEILING_MS = 5000

/** Words stay invisible until their font has come. */
const SHOWS_WORDS = `document.fonts.status === 'loaded' && document.body.innerText.trim() !== ''`

/** Saves what the window shows once two looks at it are the same. */
export async function saveScreenshot({ main: page }: AppWindow, file: string): Promise<void> {
  await awaitBootSettled()
  await untilItShowsWords(page)
  let picture = await page.capture({ timeoutMs: PATIENCE_MS })
  const until = Date.now() + SETTLE_CEILING_MS
  while (Date.now() < until) {
    await wait(LOOK_AGAIN_MS)
    const next = await page.capture({ timeoutMs: PATIENCE_MS })
    if (next.equals(picture)) break
    picture = next
  }
  await writeFile(file, picture)
}

async function untilItShowsWords(page: View): Promise<void> {
  const until = Date.now() + PATIENCE_MS
  while (!(await page.evaluate<boolean>(SHOWS_WORDS).catch(() => false)) && Date.now() < until)
    await wait(LOOK_AGAIN_MS)
}
