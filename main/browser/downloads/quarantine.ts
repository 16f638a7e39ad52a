import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const MARKING_MS = 5000

/**
 * Marks a file as one from the internet, so that macOS checks it before it first opens. Windows' browsers
 * write their own mark, and Linux knows none.
 */
export async function markDownloaded(file: string): Promise<void> {
  if (process.platform !== 'darwin') return
  const seconds = Math.floor(Date.now() / 1000).toString(16)
  const value = `0081;${seconds};Verdile Brisel;`
  const args = ['-w', 'com.apple.quarantine', value, file]
  await promisify(execFile)('/usr/bin/xattr', args, { timeout: MARKING_MS })
}
