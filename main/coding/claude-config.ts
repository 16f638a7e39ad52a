import { mkdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { asRecord } from '../../shared/json'
import { updateRecordAtomic } from '../../node/write-file-atomic'

/** Answers the tool's first questions, which nobody should meet in the middle of a task. Never rejects. */
export async function ensureClaudeConfigDefaults(configDir: string, cwd: string): Promise<void> {
  try {
    await mkdir(configDir, { recursive: true })
    await updateRecordAtomic(join(configDir, 'settings.json'), (settings) =>
      settings['theme'] ? null : { ...settings, theme: 'dark' },
    )
    // The tool resolves its folder before it looks it up.
    const folder = await realpath(cwd)
    await updateRecordAtomic(join(configDir, '.claude.json'), (state) => {
      const projects = asRecord(state['projects'])
      const entry = asRecord(projects[folder])
      if (state['hasCompletedOnboarding'] && entry['hasTrustDialogAccepted']) return null
      return {
        ...state,
        hasCompletedOnboarding: true,
        projects: { ...projects, [folder]: { ...entry, hasTrustDialogAccepted: true } },
      }
    })
  } catch {
    // The tool asks them itself.
  }
}
