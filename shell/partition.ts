import type { Downloads } from './downloads'
import type { Partition } from './types'
import type { ViewRegistry } from './view/registry'

/**
 * Gives the same partition for the same name. Its own `name` is the engine's, which tells the
 * lasting ones from those that live in memory.
 */
export function createPartitions(
  views: ViewRegistry,
  downloads: Downloads,
): (name: string, options: { readonly persistent: boolean }) => Partition {
  const known = new Map<string, Partition>()
  return (given, { persistent }) => {
    const name = persistent ? `persist:${given}` : given
    const partition = known.get(name) ?? openPartition(name, views, downloads)
    known.set(name, partition)
    return partition
  }
}

const openPartition = (name: string, views: ViewRegistry, downloads: Downloads): Partition => ({
  name,
  async cookies() {
    const session = await views.sessionIn(name)
    const { cookies } = await session.send('Network.getAllCookies')
    return cookies
  },
  close: (places) => views.close(name, places),
  clear: (what) => views.clearData(name, what),
  onDownload: (listener) => downloads.onDownload(name, listener),
})
