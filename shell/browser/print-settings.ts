import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { asRecord, isRecord, parseJson } from '../../shared/json'

/**
 * A page that somebody prints is an invoice or a letter: the app's name and address, which the browser sets around
 * it, have no place there. Who wants them chooses so in the dialog, and it stays.
 */
export function printWithoutAddress(userData: string): void {
  const file = join(userData, 'Default', 'Preferences')
  try {
    const known = existsSync(file) ? parseJson(readFileSync(file, 'utf8')) : {}
    if (!isRecord(known)) return
    const printing = asRecord(known['printing'])
    if (printing[CHOSEN] !== undefined) return
    const appState = JSON.stringify({ version: 2, isHeaderFooterEnabled: false })
    const settings = { ...known, printing: { ...printing, [CHOSEN]: { appState } } }
    mkdirSync(join(userData, 'Default'), { recursive: true, mode: 0o700 })
    writeFileSync(`${file}.new`, JSON.stringify(settings), { mode: 0o600 })
    renameSync(`${file}.new`, file)
  } catch (error) {
    console.error('The settings for printing could not be written:', error)
  }
}

const CHOSEN = 'print_preview_sticky_settings'
