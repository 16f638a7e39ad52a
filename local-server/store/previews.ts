import { randomBytes } from 'node:crypto'
import { basename, dirname } from 'node:path'
import { inside } from '../../node/files'

/**
 * Folders that are served to a frame without the server's key. The frame's address holds a secret
 * of its own, which ends with the server.
 */
export interface Previews {
  /** Serves a file and its neighbours. The address is one below the API's. */
  readonly mount: (file: string) => Mounted
  readonly resolve: (token: string, path: string) => Promise<string | null>
}

interface Mounted {
  readonly token: string
  readonly entry: string
  readonly address: string
}

export function openPreviews(): Previews {
  const folders = new Map<string, string>()
  return {
    mount(file) {
      const [folder, entry] = [dirname(file), basename(file)]
      const known = [...folders].find(([, path]) => path === folder)?.[0]
      const token = known ?? randomBytes(24).toString('base64url')
      folders.set(token, folder)
      return { token, entry, address: `/previews/${token}/${encodeURIComponent(entry)}` }
    },
    async resolve(token, path) {
      const folder = folders.get(token)
      return folder === undefined ? null : inside(folder, path)
    },
  }
}
