import { mkdir, readFile, realpath, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, parseJson, type JsonRecord } from '../../shared/json'

async function readRecord(path: string): Promise<JsonRecord> {
  const value = parseJson(await readFile(path, 'utf8').catch(() => ''))
  return isRecord(value) ? value : {}
}

const write = (path: string, value: JsonRecord): Promise<void> =>
  writeFile(path, JSON.stringify(value, null, 2))

/** Answers the tool's first questions, which nobody should meet in the middle of a task. Never rejects. */
export async function ensureClaudeConfigDefaults(configDir: string, cwd: string): Promise<void> {
  try {
    await mkdir(configDir, { recursive: true })
    const look = join(configDir, 'settings.json')
    const settings = await readRecord(look)
    if (!settings['theme']) await write(look, { ...settings, theme: 'dark' })

    const path = join(configDir, '.claude.json')
    const state = await readRecord(path)
    const projects = isRecord(state['projects']) ? state['projects'] : {}
    // The tool resolves its folder before it looks it up.
    const folder = await realpath(cwd)
    const entry = isRecord(projects[folder]) ? projects[folder] : {}
    if (state['hasCompletedOnboarding'] && entry['hasTrustDialogAccepted']) return
    await write(path, {
      ...state,
      hasCompletedOnboarding: state['hasCompletedOnboarding'] || true,
      projects: { ...projects, [folder]: { ...entry, hasTrustDialogAccepted: true } },
    })
  } catch {
    // The tool asks them itself.
  }
}
