/** How much of the window an open artifact takes. Remembered, and the same wherever one opens. */
import { isRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore } from '../../../lib/store'

const KEY = 'brisel.artifactViewer.layout.v2'

function read(): boolean {
  const stored = readStoredJson(KEY)
  return !isRecord(stored) || stored['maximized'] !== false
}

export const isViewerMaximized = createStore(read())

export function toggleViewerSize(): void {
  const maximized = !isViewerMaximized.get()
  writeStored(KEY, JSON.stringify({ maximized }))
  isViewerMaximized.set(maximized)
}
