import { randomBytes } from 'node:crypto'
import { basename, dirname } from 'node:path'
import { inside } from '../../node/files'
import { isHiddenIn } from '../reading/peoples-files'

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
      return (await isHiddenIn(folder, file)) ? null : { file, author }
    },
  }
}
