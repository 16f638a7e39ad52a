import { diagnostic } from '../../shared/diagnostics'
import type { AppWindow } from '../../shell/types'
import { texts } from '../system/language'
import { PAGE_URL } from './page-files'

/** A page that dies this often in this time would do so again and again. */
const DEATHS = 3
const WITHIN_MS = 60_000

/** @param deaths when the page died, the last time at the end */
export function diesAgainAndAgain(deaths: readonly number[]): boolean {
  const [first, last] = [deaths.at(-DEATHS), deaths.at(-1)]
  return first !== undefined && last !== undefined && last - first < WITHIN_MS
}

/**
 * Loads a page whose process has ended once more, at the address that it had: there it finds the place
 * where the person was. If that is what it dies of, they are asked where to go.
 */
export function reviveDeadPage(
  window: Pick<AppWindow, 'askInPlace'> & {
    readonly main: Pick<AppWindow['main'], 'url' | 'load' | 'onGone'>
  },
): void {
  const { main: page } = window
  const deaths: number[] = []
  page.onGone(({ exitCode }) => {
    diagnostic('main.app', 'ERROR', 'main_page_died', { exit_code: exitCode })
    deaths.push(Date.now())
    if (diesAgainAndAgain(deaths)) void askWhereToGo(window)
    else void page.load(page.url)
  })
}

async function askWhereToGo({
  main: page,
  askInPlace,
}: Parameters<typeof reviveDeadPage>[0]): Promise<void> {
  const t = texts()
  const choice = await askInPlace({
    title: t('pageStopped.title'),
    text: t('pageStopped.text'),
    choices: [
      { id: 'again', label: t('pageStopped.again') },
      { id: 'home', label: t('pageStopped.home') },
    ],
  })
  if (choice !== null) await page.load(choice === 'home' ? PAGE_URL : page.url)
}
