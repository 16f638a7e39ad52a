/*
 * Settles on one path to a browser program: a setting is taken or refused outright, and without
 * one the candidates are tested in order until one can be run. It throws when none can.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const names: readonly string[] =
  process.platform === 'win32'
    ? ['chrome.exe', 'msedge.exe']
    : ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const usualPlaces = (env: NodeJS.ProcessEnv): readonly string[] => {
  if (process.platform === 'darwin')
    return ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    )
  if (process.platform !== 'win32') return []
  return [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].flatMap((folder) =>
    folder
      ? [
          join(folder, 'Google/Chrome/Application/chrome.exe'),
          join(folder, 'Microsoft/Edge/Application/msedge.exe'),
        ]
      : [],
  )
}

/** A browser named by a setting must exist; otherwise the first on PATH or in its usual place serves. */
export function findBrowser(chosen?: string, env: NodeJS.ProcessEnv = process.env): string {
  // An empty `chosen` still hides BRISEL_BROWSER, as `??` passes over only null and undefined; the
  // search then runs.
  const wanted = chosen ?? env.BRISEL_BROWSER
  if (wanted) {
    if (isProgram(wanted)) return wanted
    throw new Error(`There is no browser at ${wanted}. Correct the setting, or remove it.`)
  }
  // An empty entry would join to a bare name, looked up in the current directory.
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  // Names outrank folders: with PATH `/a:/b`, `/b/chromium` wins over `/a/google-chrome`.
  const found = [
    ...names.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...usualPlaces(env),
  ].find(isProgram)
  if (found) return found
  throw new Error('No Chromium, Chrome or Edge was found. Install one, or set BRISEL_BROWSER.')
}

function isProgram(path: string): boolean {
  try {
    // On Windows this tests only that the path exists.
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
