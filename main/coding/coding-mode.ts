import type { CodingToolStatus } from '../../shared/ipc-records'
import { findOnPath } from '../server/uv-paths'

/** Whether the coding tool can be run on this machine. */
export async function detectClaudeCode(): Promise<CodingToolStatus> {
  const path = await findOnPath('claude')
  return { installed: path !== null, path }
}
