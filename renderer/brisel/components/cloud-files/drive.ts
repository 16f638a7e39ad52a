/** Files of Google Drive, for a message or for a project. */
import type { FailedFile } from '../../../../shared/ipc-records'
import { textOf } from '../../../../shared/json'
import { formatList, sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { fetchSavedConnection, type SavedConnection } from '../../api/connections/connectors'
import { timeOf } from '../../lib/relative-time'
import { GOOGLE_DRIVE } from '../../state/connections/picked-files'
import { openDialog } from '../../state/dialogs'
import { returnAttachments } from '../../state/store/composer'
import { accountsOf } from './connect'

/** The newest first: it is the one that was connected for this. */
async function chooseAccount(
  accounts: readonly SavedConnection[],
): Promise<SavedConnection | undefined> {
  if (accounts.length < 2) return accounts[0]
  const load = async () => (await import('./DriveAccountDialog')).DriveAccountDialog
  const newestFirst = accounts.toSorted(
    (one, other) => timeOf(other.createdAt) - timeOf(one.createdAt),
  )
  return openDialog<{ readonly accounts: typeof accounts }, SavedConnection>(
    'drive-account',
    load,
    { accounts: newestFirst },
  )
}

/** Closed by the person, or ended by a newer picker. */
const CANCELLED: readonly string[] = ['cancelled', 'Picker cancelled.']

/** Nothing when the person turns away. Throws with words for them. */
async function pickFiles(project: string) {
  const account = await chooseAccount(await accountsOf(GOOGLE_DRIVE))
  if (!account) return null
  const { engine, name } = account
  const detail = await fetchSavedConnection(engine, name).catch(() => {
    throw new Error('Could not load the Google Drive connection.')
  })
  const email = textOf(detail.fields?.['account_email'])
  if (!email) throw new Error('Google Drive connection is missing an account email.')
  const answer = await host.pickDriveFiles(engine, name, email, undefined, project)
  if (!answer.ok) {
    if (CANCELLED.includes(answer.reason)) return null
    throw new Error(answer.reason || 'Google Drive picker failed.')
  }
  return answer
}

/** Who has picked a file in their browser would look for it here in vain. */
function tellRefused(failed: readonly FailedFile[] = []): void {
  if (failed.length === 0) return
  const refused = sharedTranslator('library')('connections.drive.failed', { count: failed.length })
  throw new Error(`${refused} ${formatList(failed.map(({ name }) => name))}`)
}

/**
 * Throws where Google keeps some of the files back. The others are added all the same.
 * @param composer the key of its drafts
 */
export async function addDriveFilesToMessage(composer: string, project: string): Promise<void> {
  const picked = await pickFiles(project)
  if (!picked) return
  returnAttachments(
    composer,
    picked.newFiles.map(({ id, name, mimeType, url }) => ({
      id: `gdrive-${id}`,
      source: 'gdrive',
      name,
      mime: mimeType,
      driveFileId: id,
      url,
    })),
  )
  tellRefused(picked.failed)
}

/** The same for a project, whose list the app has already changed. */
export async function addDriveFilesToProject(project: string): Promise<void> {
  tellRefused((await pickFiles(project))?.failed)
}
