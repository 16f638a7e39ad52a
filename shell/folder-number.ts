import { statSync } from 'node:fs'

/**
 * Tells a folder from its copy, which may have been made while an app was open there: what that has noted of
 * itself is not true of the copy. A folder that is renamed keeps its number.
 */
export const folderNumber = (folder: string): string =>
  String(statSync(folder, { bigint: true }).ino)
