import { mkdtempSync, statSync } from 'node:fs'
import { lstat, rm } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { setFolder } from '../../shell/application'
import { startCrashReporter } from '../boot/crash-reporter'
import { messageOf } from '../../node/fetch-error'
import { namesIn, temporaryFolder, temporaryFolders } from '../../node/files'

/**
 * The other life of the launcher: the agent starts it with a page to check, possibly while the app
 * runs. It has a profile of its own and loads nothing else of the app.
 */
const PROFILE_PREFIX = 'brisel-html-lint-'
const STALE_AFTER_MS = 3_600_000

const isFile = (path: string): boolean =>
  isAbsolute(path) && (statSync(path, { throwIfNoEntry: false })?.isFile() ?? false)

export const isLintTarget = (target: string): boolean =>
  /^https?:\/\//i.test(target) ? URL.canParse(target) : isFile(target)

/** A packaged build runs its own check alone: a script named by the environment would run as the app. */
export function chooseRunner(
  packaged: boolean,
  named: string | undefined,
): { readonly script: string | null } | 'refused' {
  if (packaged || !named) return { script: null }
  return isFile(named) ? { script: named } : 'refused'
}

function refuse(reason: string, exitCode: number): void {
  process.stderr.write(`html-lint: ${reason}\n`)
  process.exitCode = exitCode
}

/**
 * A run ends at once and removes nothing, so the next ones do, while their browser starts. Younger
 * profiles may be in use.
 */
async function sweepStaleProfiles(): Promise<void> {
  for (const home of temporaryFolders()) {
    const names = (await namesIn(home)).filter((name) => name.startsWith(PROFILE_PREFIX))
    for (const name of names) await removeIfStale(join(home, name)).catch(() => {})
  }
}

/** Others have folders there, too, and could put a link to one of the person's into theirs. */
async function removeIfStale(profile: string): Promise<void> {
  const { mtimeMs, uid } = await lstat(profile)
  // Windows has no such numbers, and a temporary folder for each person.
  const isOwn = uid === (process.getuid?.() ?? uid)
  if (isOwn && Date.now() - mtimeMs > STALE_AFTER_MS)
    await rm(profile, { recursive: true, force: true })
}

export async function runHtmlLint({ packaged }: { readonly packaged: boolean }): Promise<void> {
  const target = process.env.VEKKO_HTML_LINT_TARGET ?? ''
  if (!isLintTarget(target)) {
    return refuse(
      'VEKKO_HTML_LINT_TARGET must be an http(s) URL or an absolute path to an existing file',
      2,
    )
  }
  const runner = chooseRunner(packaged, process.env.VEKKO_HTML_LINT_RUNNER)
  if (runner === 'refused') {
    return refuse('VEKKO_HTML_LINT_RUNNER must be an absolute path to an existing script', 2)
  }

  // Where this run ends first, the next goes on.
  sweepStaleProfiles().catch(() => {})
  const profile = mkdtempSync(join(await temporaryFolder(), PROFILE_PREFIX))
  setFolder('userData', profile)
  setFolder('sessionData', profile)
  startCrashReporter()
  if (runner.script !== null) {
    await import(/* @vite-ignore */ pathToFileURL(runner.script).href)
    return
  }
  try {
    const { startHtmlLintRunner } = await import('./html-lint-runner')
    await startHtmlLintRunner(target)
  } catch (error) {
    refuse(`runner failed: ${messageOf(error)}`, 1)
    process.exit()
  }
}
