import { writeFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow } from '../../shell/types'
import { awaitBootSettled } from '../server/boot-gate'

const LOOK_AGAIN_MS = 300
/** Something on the screen may move for ever, and a busy machine may be slow to draw the first time. */
const PATIENCE_MS = 20_000
const SETTLE_CEILING_MS = 5000

/** Saves what the window shows once two looks at it are the same. */
export async function saveScreenshot(window: AppWindow, file: string): Promise<void> {
  await awaitBootSettled()
  let picture = await firstPicture(window, Date.now() + PATIENCE_MS)
  const until = Date.now() + SETTLE_CEILING_MS
  while (Date.now() < until) {
    await wait(LOOK_AGAIN_MS)
    const next = await window.main.capture()
    if (next.equals(picture)) break
    picture = next
  }
  await writeFile(file, picture)
}

async function firstPicture(window: AppWindow, until: number): Promise<Buffer> {
  try {
    return await window.main.capture()
  } catch (error) {
    if (window.closed || Date.now() > until) throw error
    return firstPicture(window, until)
  }
}
