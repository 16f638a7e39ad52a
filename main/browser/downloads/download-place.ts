import { existsSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { shortNameParts } from '../../../shared/text/short-name'
import { ACCOUNTS_DIR } from '../../home/account-data'
import { isQuarantineName } from '../../home/claims'

const FOLDER = 'Brisel browser'
const ACCOUNT_MARK = 12
const UNNAMED = 'download'
const MOST_NAME_BYTES = 200

/** The account's own folder among the person's downloads: nothing lands loose between them. */
export function accountDownloadsFolder(downloads: string, root: string): string {
  const name = basename(root)
  const id = name.replaceAll(/[^\w-]/g, '')
  const mark = isQuarantineName(name) ? id : id.slice(0, ACCOUNT_MARK)
  const isAccounts = basename(dirname(root)) === ACCOUNTS_DIR && mark !== ''
  return join(downloads, isAccounts ? `${FOLDER} ${mark}` : FOLDER)
}

/**
 * Paths of downloads under way. A file appears only at its end, so the disk can't tell that a name is
 * taken. Names that differ in case alone are one file on some systems.
 */
export class ReservedPaths {
  readonly #keys = new Set<string>()

  add = (path: string): void => void this.#keys.add(keyOf(path))
  delete = (path: string): void => void this.#keys.delete(keyOf(path))
  has = (path: string): boolean => this.#keys.has(keyOf(path))
}

const keyOf = (path: string): string => path.normalize('NFC').toLowerCase()

/** Where a file of that name can go, under the name that it gets there. */
export function uniqueDownloadPath(
  folder: string,
  suggested: string,
  reserved: ReservedPaths,
): string {
  const [stem, ending] = nameParts(suggested)
  for (let count = 0; ; count += 1) {
    const path = join(folder, `${stem}${count === 0 ? '' : ` (${count})`}${ending}`)
    if (!existsSync(path) && !reserved.has(path)) return path
  }
}

/** What a page calls a file is only a wish: no other folder, nothing hidden, nothing that systems refuse. */
function nameParts(suggested: string): readonly [stem: string, ending: string] {
  const last = suggested.replaceAll('\\', '/').split('/').at(-1) ?? ''
  const name =
    last
      // oxlint-disable-next-line no-control-regex -- they are what must not stand in a name
      .replaceAll(/[\0-\x1f<>:"|?*]/g, '_')
      .replace(/^\.+/, '')
      .trim() || UNNAMED
  const [stem, ending] = shortNameParts(name, MOST_NAME_BYTES)
  return [stem.trimEnd() || UNNAMED, ending]
}
