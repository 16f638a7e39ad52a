/** A file and the world outside the app. Whoever asked hears when nothing comes of it. */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { openLocalFile } from '../../api/artifacts'
import { downloadAuthResource, openAuthenticatedFile } from '../auth-files'
import { notify } from '../store/toasts'

const fail = (title: string): void => notify({ type: 'danger', title })

export async function openFile(path: string): Promise<void> {
  const opened = await openLocalFile(path)
  if (!opened.ok) fail(sharedTranslator('shell')('rail.artifacts.openFailed'))
}

export async function showInFolder(path: string): Promise<void> {
  const shown = await host.showItemInFolder(path)
  if (!shown.ok) fail(sharedTranslator('artifacts')('viewer.openFolderFailed'))
}

const notSaved = (): void => fail(sharedTranslator('artifacts')('documentPreview.downloadFailed'))

export const saveFile = async (url: string, name: string): Promise<void> => {
  await downloadAuthResource(url, name).catch(notSaved)
}

/** Saves a file, or shows it where the app runs in a browser. */
export const openServerFile = async (url: string | null, filename: string): Promise<void> => {
  await openAuthenticatedFile(url, { filename }).catch(notSaved)
}
