/*
 * Takes a person from choosing Drive files to having them saved with a connection. It gets a
 * token, opens the picker, checks which files can be read and saves those, and a refusal on the
 * way ends the run.
 */
import type { DrivePickOptions, DrivePickResult, Refusal } from '../../../shared/ipc-records'
import { isValidDriveFileIds, openDrivePickerFlow } from './drive-picker-service'
import { getPickedFiles, savePickedFiles, verifyPickedFiles } from './picked-files'
import { getPickerAccess } from './picker-access'

const world = {
  getPickerAccess,
  openDrivePickerFlow,
  verifyPickedFiles,
  getPickedFiles,
  savePickedFiles,
}

/** @param onChosen brings the person back from their browser, also to read why it failed */
export async function pickDriveFiles(
  { engine, name, accountEmail, fileIds, projectName }: DrivePickOptions,
  onChosen: () => void,
  outside = world,
): Promise<DrivePickResult> {
  if (!engine || !name || !accountEmail) {
    return refuse('engine, name, and accountEmail are required.')
  }
  if (!isValidDriveFileIds(fileIds)) return refuse('Invalid file id.')
  const access = await outside.getPickerAccess(engine, accountEmail)
  if (!access.ok) return access
  const { accessToken, apiKey, appId } = access
  const page = { accessToken, apiKey, appId, accountEmail, fileIds: fileIds ?? [] }
  const picked = await outside.openDrivePickerFlow(page)
  // Called for a failed or cancelled pick as well, but not when a check or the token already
  // refused above.
  onChosen()
  if (!picked.ok) return picked
  // A function, so the kept list is requested just on the two paths that save nothing.
  const kept = () => outside.getPickedFiles(engine, name)
  if (picked.files.length === 0) return { ok: true, files: await kept(), newFiles: [] }

  const { verified, failed } = await outside.verifyPickedFiles(accessToken, picked.files)
  const newFiles = verified.map((file) => ({
    ...file,
    ...(projectName && { projects: [projectName] }),
  }))
  // Every chosen file failed its check. That is still ok, with the reasons in failed.
  if (newFiles.length === 0) return { ok: true, files: await kept(), newFiles, failed }
  const saved = await outside.savePickedFiles(engine, name, newFiles)
  // A refused save also carries failed, so those reasons aren't lost.
  return saved.ok ? { ok: true, files: saved.files, newFiles, failed } : { ...saved, failed }
}

const refuse = (reason: string): Refusal => ({ ok: false, reason })
