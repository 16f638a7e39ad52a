import { writeFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { AppWindow } from '../../shell/types'
import { awaitBootSettled } from './boot-gate'

const LOOK_AGAIN_MS = 300
/** Something on the screen may move for ever. */
const LOOKS = 15

/** Saves what the window shows once two looks at it are the same. */
export async function saveScreenshot(window: AppWindow, file: string): Promise<void> {
  await awaitBootSettled()
  let picture = await window.main.capture()
  for (let look = 0; look < LOOKS; look += 1) {
    await wait(LOOK_AGAIN_MS)
    const next = await window.main.capture()
    const settled = next.equals(picture)
    picture = next
    if (settled) break
  }
  await writeFile(file, picture)
}
