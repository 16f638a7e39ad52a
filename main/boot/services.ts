import { diagnostic } from '../../shared/diagnostics'
import type { AppWindow, Off, Shell } from '../../shell/types'
import { inAppBrowser } from '../browser'
import { codingTerminals } from '../coding/coding-terminal'
import { updateAnswers } from '../updates/app-updates'
import { showContextMenu } from '../window/edit-menu'

/** What lives as long as a window does. It begins before the page loads, and gives back how to end it. */
type Service = (shell: Shell, window: AppWindow) => Off

const services: readonly Service[] = [codingTerminals, updateAnswers, inAppBrowser(showContextMenu)]

/** One that cannot begin or end is noted, and keeps neither the window nor the others. */
export function startServices(
  shell: Shell,
  window: AppWindow,
  list: readonly Service[] = services,
): Off {
  const ends = list.map((service) =>
    attempt('service_failed_to_begin', () => service(shell, window)),
  )
  return () => ends.forEach((end) => attempt('service_failed_to_end', () => end?.()))
}

function attempt<Result>(event: string, step: () => Result): Result | undefined {
  try {
    return step()
  } catch (error) {
    diagnostic('main.services', 'ERROR', event, error)
    return undefined
  }
}
