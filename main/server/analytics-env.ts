import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { posthogKeyForBuildKind } from '../../shared/hosted/analytics-project'
import type { BuildKind } from '../../shared/updates/channels'
import { updateFileAtomic } from '../../node/write-file-atomic'

/** The person's switch for usage events, a key of the account's dotenv. */
export const USAGE_EVENTS_PREF = 'BRISEL_USAGE_EVENTS'

/** On unless the person turned them off. */
export const usageEventsOn = (dotenv: ReadonlyMap<string, string>): boolean =>
  dotenv.get(USAGE_EVENTS_PREF) !== 'false'

export function writeUsageEventsPref(dotenvPath: string, on: boolean): Promise<void> {
  return updateFileAtomic(dotenvPath, (text) => {
    const kept = (text ?? '')
      .split('\n')
      .filter((line) => line !== '' && !line.startsWith(`${USAGE_EVENTS_PREF}=`))
    return `${[...kept, ...(on ? [] : [`${USAGE_EVENTS_PREF}=false`])].join('\n')}\n`
  })
}

const DEPLOYMENT = { dev: 'dev', preview: 'preview', stable: 'staging', prod: 'prod' } as const

/**
 * Where the agent's usage events go. The agent ranks its environment above its own dotenv files, so
 * nothing is set here that a developer has set in one of them.
 */
export function analyticsEnv(
  kind: BuildKind,
  env: Readonly<Record<string, string | undefined>>,
  dotenvNames: ReadonlySet<string>,
  usageEvents = true,
): Readonly<Record<string, string>> {
  const isSet = (name: string) => env[name] !== undefined || dotenvNames.has(name)
  const key = posthogKeyForBuildKind(kind, '')
  return {
    ...(usageEvents ? {} : { VEKKO_ANALYTICS_ENABLED: 'false' }),
    ...(key && !isSet('VEKKO_POSTHOG_KEY') ? { VEKKO_POSTHOG_KEY: key } : {}),
    ...(isSet('VEKKO_DEPLOYMENT_ENV') ? {} : { VEKKO_DEPLOYMENT_ENV: DEPLOYMENT[kind] }),
  }
}

/** The names that the agent's own dotenv files set, in capitals: the agent ignores their case. */
export function vekkoDotenvNames(workingFolder: string, home = homedir()): ReadonlySet<string> {
  const files = [
    join(workingFolder, '.env'),
    join(workingFolder, '.vekko', '.env'),
    join(home, '.vekko', '.env'),
    join(home, '.brisel', '.env'),
  ]
  const names = files.flatMap((path) => {
    try {
      return dotenvAssignedNames(readFileSync(path, 'utf8'))
    } catch {
      return []
    }
  })
  return new Set(names.map((name) => name.toUpperCase()))
}

// One statement of the agent's own dotenv grammar, piece by piece. Sticky: each goes on where the
// last one ended.
const BLANK = /\s*/y
const EXPORT = /(?:export[^\S\r\n]+)?/y
const NAME = /'([^']+)'|(?!')([^=#\s]+)/y
const EQUALS = /[^\S\r\n]*(=[^\S\r\n]*)?/y
const VALUE = /'(?:[^']|(?<=\\)')*(?<!\\)'|"(?:[^"]|(?<=\\)")*(?<!\\)"|(?!['"])[^\r\n]*/y
const LINE_END = /[^\S\r\n]*(?:#[^\r\n]*)?(?:\r\n|\n|\r|$)/y
const REST_OF_LINE = /[^\r\n]*(?:\r\n|\n|\r|$)/y

/** The names to which a dotenv text assigns a value, even an empty one. */
export function dotenvAssignedNames(text: string): readonly string[] {
  const names: string[] = []
  let at = 0
  const take = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at
    const found = pattern.exec(text)
    if (found) at = pattern.lastIndex
    return found
  }
  /** The name that one statement assigns, '' for none, null where it is malformed. */
  const statement = (): string | null => {
    take(EXPORT)
    if (text[at] === '#') return take(LINE_END) ? '' : null
    const name = take(NAME)
    if (!name) return null
    const assigned = take(EQUALS)?.[1] !== undefined
    if (assigned && !take(VALUE)) return null
    return take(LINE_END) ? (assigned ? (name[1] ?? name[2] ?? '') : '') : null
  }
  for (;;) {
    take(BLANK)
    if (at >= text.length) return names
    const start = at
    const name = statement()
    if (name === null) take(REST_OF_LINE)
    else if (name) names.push(name)
    if (at === start) return names
  }
}
