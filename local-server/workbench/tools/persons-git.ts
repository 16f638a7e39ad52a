import { commandsIn } from './shell-line'

const STASH =
  'Nothing was done: Git’s stash is the person’s, and every copy shares it. `git stash create` keeps changes without it and prints their commit; `git stash apply COMMIT` brings them back.'
const SETTINGS =
  'Nothing was done: Git’s settings are the person’s, and every copy shares them. `git -c NAME=VALUE …` sets one for a single command.'

/** Options of Git's own whose value is the next word. */
const HAS_VALUE = /^(-C|-c|--git-dir|--work-tree|--namespace)$/

const LEAVES_STASH = /^(list|show|create|apply)$/
const READS = /^(-l|--list|--get.*|get|list)$/
const WRITES = /^(-e|--(add|edit|unset|replace-all|rename|remove).*|set|unset|edit|\w+-section)$/
/** The agent's own file. */
const NAMES_FILE = /^(-f|--file|--blob)(=|$)/

/**
 * Why a line may not run that nobody is asked about, or null. What the programs in it do by themselves
 * doesn't count: tools that check a commit use the stash with care.
 */
export function takenFromPerson(line: string): string | null {
  for (const { words } of commandsIn(line)) {
    const [action, ...rest] = wordsForGit(words)
    if (action === 'stash' && !LEAVES_STASH.test(rest[0] ?? '')) return STASH
    if (action === 'config' && writesSetting(rest)) return SETTINGS
  }
  return null
}

/** What Git is told to do, with all that follows; nothing where another program is called. */
function wordsForGit([program = '', ...words]: readonly string[]): readonly string[] {
  if (!/^(.*\/)?git(\.exe)?$/.test(program)) return []
  let at = 0
  while (words[at]?.startsWith('-')) at += HAS_VALUE.test(words[at] ?? '') ? 2 : 1
  return words.slice(at)
}

function writesSetting(words: readonly string[]): boolean {
  const has = (pattern: RegExp) => words.some((word) => pattern.test(word))
  if (has(NAMES_FILE) || has(READS)) return false
  return has(WRITES) || words.filter((word) => !word.startsWith('-')).length > 1
}
