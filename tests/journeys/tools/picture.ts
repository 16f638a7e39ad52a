import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findBrowser } from '../../../shell/browser/find-browser.mjs'
import { startApp } from './app'
import { setUp } from './set-up-home'

export interface PictureOptions {
  /** "kit", "first run", "home", or "chat NAME" for a scene of the scripted agent. */
  readonly screen: string
  readonly file: string
  readonly theme: 'dark' | 'light'
  readonly language: string
  readonly size: { readonly width: number; readonly height: number }
}

/**
 * Walks to a screen on a fresh state, and saves what stands there.
 * @public for `npm run shot`
 */
export async function takePicture(options: PictureOptions): Promise<void> {
  if (options.screen === 'kit') return takeKitPicture(options)
  const app = await startApp({ size: options.size, env: { BRISEL_HEADLESS: 'picture' } })
  try {
    await app.evaluate(`localStorage.setItem('vekko.theme', '${options.theme}')`)
    await app.evaluate(`localStorage.setItem('brisel.language', '${options.language}')`)
    if (options.screen === 'first run') await app.reload()
    else await setUp(app)
    const [kind, scene] = options.screen.split(' ')
    if (kind === 'chat') {
      await app.click('#root textarea')
      await app.type(`/scenario ${scene ?? ''}`)
      await app.press('Enter')
      await wait(4000)
    }
    await wait(1500)
    await app.picture(options.file)
  } finally {
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Every component in every state, on one long page. */
async function takeKitPicture({ file, theme, language, size }: PictureOptions): Promise<void> {
  const server = await createServer({ configFile: 'vite.config.ts', server: { port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage({ viewport: size })
    const address = server.resolvedUrls?.local[0] ?? ''
    await page.goto(`${address}kit.html?theme=${theme}&lang=${language}`)
    await page.locator('[data-section]').first().waitFor()
    await page.screenshot({ path: file, fullPage: true })
  } finally {
    await browser.close()
    await server.close()
  }
}
