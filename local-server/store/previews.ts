import { randomBytes } from 'node:crypto'
import { realpath } from 'node:fs/promises'
import { basename, dirname, relative } from 'node:path'
import { inside } from '../../node/files'

/**
 * Folders that are served to a frame without the server's key. The frame's address holds a secret
 * of its own, which ends with the server.
 */
export interface Previews {
  /** Serves a file and its neighbours. The address is one below the API's. */
  readonly mount: (file: string, author: Author) => Mounted
  /** A file that may be served, and who wrote the page that asks for it. */
  readonly resolve: (token: string, path: string) => Promise<Served | null>
}

/** Pages that the agent made stand alone in their folder. Beside any other lies what a person keeps. */
type Author = 'agent' | 'anybody'

export interface Served {
  readonly file: string
  readonly author: Author
}

interface Mounted {
  readonly token: string
  readonly entry: string
  readonly address: string
}

/** Settings, keys and histories have such names. */
export const isHidden = (path: string) => path.split(/[\\/]/).some((name) => name.startsWith('.'))

export function openPreviews(): Previews {
  const folders = new Map<string, { readonly folder: string; readonly author: Author }>()
  return {
    mount(file, author) {
      const [folder, entry] = [dirname(file), basename(file)]
      const known = [...folders].find(
        ([, place]) => place.folder === folder && place.author === author,
      )
      const token = known?.[0] ?? randomBytes(24).toString('base64url')
      folders.set(token, { folder, author })
      return { token, entry, address: `/previews/${token}/${encodeURIComponent(entry)}` }
    },
    async resolve(token, path) {
      const { folder, author } = folders.get(token) ?? {}
      const file = folder === undefined ? null : await inside(folder, path)
      if (!folder || !author || !file) return null
      // A link, or a short name, may lead to a hidden file.
      const [home, real] = await Promise.all([realpath(folder), realpath(file)]).catch(() => [])
      return home && real && !isHidden(relative(home, real)) ? { file, author } : null
    },
  }
}
