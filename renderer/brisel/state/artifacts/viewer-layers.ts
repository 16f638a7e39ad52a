/** What stands beside an open artifact. At most one thing, remembered for the next one. */
import { isRecord } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'

export type ViewerLayer = 'source' | 'comments' | 'stats'

const KEY = 'brisel.artifactViewer.layers.v1'

export function readLayer(): ViewerLayer | null {
  const stored = readStoredJson(KEY)
  if (!isRecord(stored)) return null
  if (stored['source'] === true) return 'source'
  return stored['comments'] === true ? 'comments' : null
}

/** Who looks at figures once does not want them beside everything. */
export const rememberLayer = (layer: ViewerLayer | null): void =>
  void writeStored(
    KEY,
    JSON.stringify({ source: layer === 'source', comments: layer === 'comments' }),
  )
