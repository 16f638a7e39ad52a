/** Files of Google Drive, for a message or for a project. */
import { textOf } from '../../../../shared/json'
import { host } from '../../../platform/host'
import {
  fetchSavedConnection,
  type PickedFile,
  type SavedConnection,
} from '../../api/connections/connectors'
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

/** @param composer the key of its drafts */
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
}

/** @returns all that the account has granted; nothing when the person turned away */
export const addDriveFilesToProject = async (
  project: string,
): Promise<readonly PickedFile[] | null> =>
  (await pickFiles(project))?.files.map((file) => ({ ...file })) ?? null
