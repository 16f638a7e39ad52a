import { randomBytes } from 'node:crypto'
import { inside } from './files'

/**
 * Folders that are served to a frame without the server's key. The frame's address holds a secret
 * of its own, which ends with the server.
 */
export interface Previews {
  readonly mount: (folder: string) => string
  readonly resolve: (token: string, path: string) => Promise<string | null>
}

export function openPreviews(): Previews {
  const folders = new Map<string, string>()
  return {
    mount(folder) {
      const known = [...folders].find(([, path]) => path === folder)?.[0]
      const token = known ?? randomBytes(24).toString('base64url')
      folders.set(token, folder)
      return token
    },
    async resolve(token, path) {
      const folder = folders.get(token)
      return folder === undefined ? null : inside(folder, path)
    },
  }
}
