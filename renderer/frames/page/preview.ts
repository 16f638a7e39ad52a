/**
 * Runs in each previewed page, ahead of the page's own scripts. By it the app knows where the reader
 * is and what goes wrong, and leads them back to their place when the page was built anew.
 */
import { isRecord } from '../../../shared/json'
import type { ViewRecord } from '../../../shared/web-page/preview-view'
import { copyWithoutAsking, saveByApp } from './hand-over'
import { openLinksOutside } from './links'
import { reportProblems } from './problems'
import { recordView } from './recorder'
import { replayView } from './replay'
import { reportSize } from './size'
import { standStill } from './still'
import { keepStorage } from './storage'
import { tellApp } from './tell'
import { keepState } from './widget'

function follow(writes: () => number): void {
  tellApp('document-start')
  reportProblems(tellApp)
  reportSize(tellApp)
  openLinksOutside(tellApp)
  saveByApp(tellApp)
  copyWithoutAsking()

  let isRestoring = false
  const takeState = keepState(tellApp, () => isRestoring)
  const recorder = recordView({
    tell: (view) => tellApp('view', view),
    isPaused: () => isRestoring,
    countsClicks: () => true,
    edited: () => null,
    writes,
  })
  const restore = async (view: unknown) => {
    if (!isRecord(view)) return
    isRestoring = true
    const record = view as unknown as ViewRecord
    const status = await replayView(record)
    isRestoring = false
    tellApp('view-restored', { status })
    if (status === 'ok') recorder.take(record.inputs)
  }
  addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
    if (source !== parent || !isRecord(data) || data['source'] !== 'vekko-preview-parent') return
    const { type, mode } = data
    if (type === 'restore') void restore(data['view'])
    // A page that asks the browser hears it anyway. One that doesn't keeps the colours it was written for.
    if (type === 'theme' && (mode === 'dark' || mode === 'light')) {
      document.documentElement.dataset['theme'] = mode
    }
    if (type === 'still') standStill()
    takeState(type, data)
  })
}

const writes = keepStorage(tellApp)
if (parent !== window) follow(writes)
