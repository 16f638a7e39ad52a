import { readdirSync, realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { run } from '../os/run'

/** What a system speaks that names no language. Left unsaid, the browser keeps what it heard last. */
const untold = ['en-US']

/**
 * The languages that a Linux system is set to, the most wanted first. The browser itself would speak
 * only those that are installed with it. On other systems it has them all and asks the system, so that
 * the answer is empty.
 */
export function systemLanguages(
  env: Readonly<Record<string, string | undefined>>,
  platform: string = process.platform,
): readonly string[] {
  if (platform === 'win32' || platform === 'darwin') return []
  const locale = env.LC_ALL || env.LC_MESSAGES || env.LANG || 'C'
  // These mean no language, and then the list of wishes doesn't count either.
  if (/^(C|POSIX)\b/.test(locale)) return untold
  const names = [...(env.LANGUAGE ?? '').split(':'), locale]
  const tags = names.flatMap(languageTag)
  return tags.length > 0 ? [...new Set(tags)] : untold
}

/** "de_AT.UTF-8@euro" is "de-AT". */
function languageTag(name: string): readonly string[] {
  const parts = /^([a-z]{2,3})(?:_([A-Z]{2}))?(?:[.@]|$)/.exec(name)
  return parts ? [parts.slice(1).filter(Boolean).join('-')] : []
}

/**
 * What to set where the language that a Linux system names is not installed, or none is named. The browser could
 * write no "週報" on the disk, and would save that file as "download". Its own texts stay as they would be.
 */
export async function withInstalledLanguage(
  env: Readonly<Record<string, string | undefined>>,
): Promise<Readonly<Record<string, string>>> {
  if (process.platform !== 'linux') return {}
  const asked = await run(['locale', 'charmap'])
  if (!asked || (asked.errors === '' && !asked.output.startsWith('ANSI'))) return {}
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = env
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG || '' }
}

/** Some systems install a browser with one language. Its launcher may lie apart from it. */
export function speaksOneLanguage(program: string): boolean {
  try {
    const folders = [dirname(realpathSync(program)), join('/usr/lib', basename(program))]
    return folders.flatMap(languagesIn).length === 1
  } catch {
    return false
  }
}

function languagesIn(folder: string): readonly string[] {
  try {
    return readdirSync(join(folder, 'locales')).filter((name) => name.endsWith('.pak'))
  } catch {
    return []
  }
}
