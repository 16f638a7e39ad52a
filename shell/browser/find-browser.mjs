// Plain Node: `npm start` asks here before anything is installed or built.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const names =
  process.platform === 'win32'
    ? ['chrome.exe', 'msedge.exe']
    : ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const usualPlaces = {
  darwin: ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((variable) =>
    ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].map((path) =>
      join(process.env[variable] ?? '', path),
    ),
  ),
}

/** A browser named by a setting must exist; otherwise the first on PATH or in its usual place serves. */
export function findBrowser(chosen = process.env.BRISEL_BROWSER) {
  if (chosen) {
    if (isProgram(chosen)) return chosen
    throw new Error(`There is no browser at ${chosen}. Correct the setting, or remove it.`)
  }
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const found = [
    ...names.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...(usualPlaces[process.platform] ?? []),
  ].find(isProgram)
  if (found) return found
  throw new Error(
    'Brisel needs Chromium, Chrome or Edge: install one, or set BRISEL_BROWSER to its path.',
  )
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
