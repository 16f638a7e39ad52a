import type { Script } from './package-scripts'

/** Programs that tests are started by, and linters, formatters and checks of types. */
const TESTS = String.raw`vitest(?: run)?|jest|mocha|pytest|rspec|phpunit|playwright test|node --test|(?:go|cargo|mix|dotnet|swift|rails|react-scripts|ng) test`
const CHECKS = String.raw`eslint|oxlint|oxfmt|prettier|stylelint|biome (?:check|format|lint)|(?:next|ng) lint|tsc|black|flake8|isort|mypy|ruff(?: check| format)?|rubocop|gofmt|go (?:fmt|vet)|cargo (?:check|clippy|fmt)`
const STARTER = String.raw`npx|pnpx|bunx|uvx|pnpm|yarn|bun|(?:npm|pnpm|bundle) exec|(?:poetry|uv|yarn) run|python3? -m`
const SCRIPT = String.raw`(?:test|lint|format|check|typecheck)(?:[:-][\w:-]+)?`

/** What is known to do the same with other files and names. With all else every word counts. */
const DOES_THE_SAME = new RegExp(
  `^(?:(?:npm|pnpm|yarn|bun) (?:run )?${SCRIPT}|(?:(?:${STARTER}) )?(?:${TESTS}|${CHECKS})|git (?:add|diff|log|show|status))(?= |$)`,
)

/** Their next word picks tests by their names. */
const PICKS_TESTS = /^(?:-[tgk]|-run|--grep|--testNamePattern)$/
const RUNS_TESTS = /jest|mocha|phpunit|rspec|test/

/** Options that keep a program from what it would do without them. */
const HOLDS_BACK = /^(-n|--(dry-run|check|list|diff|help|version|verify.*|no-.+))$/

const isWindows = process.platform === 'win32'
/** What makes more of a line than one command with its words. */
const DOES_MORE = isWindows ? /[;|&$`<>(){}\\%^']|[^\S \t]/ : /[;|&$`<>(){}\\]|[^\S \t]|(?<!\S)#/
/** In these a shell reads letters alone. That of Windows goes on to read signs. */
const QUOTED = /'([^'\r\n]*)'|"([^"$`\\\r\n]*)"/g

/** As the shell will see them, but with their quotes. Null where a line can hold a second command. */
export function wordsOf(line: string): readonly string[] | null {
  const open = line.replaceAll(QUOTED, 'text')
  if (DOES_MORE.test(isWindows ? line : open) || /['"]/.test(open)) return null
  return line.match(/(?:[^\s'"]|'[^']*'|"[^"]*")+/g) ?? []
}

export const bare = (word: string) => word.replaceAll(QUOTED, '$1$2')
const isOption = (word: string) => bare(word).startsWith('-') && bare(word) !== '--'

/** A line without what only shortens its output. */
export const withoutCut = (line: string): string =>
  line
    .trim()
    .replace(/(?<!\s)\s*\|\s*(tail|head)(\s+-(n\s*)?\d+)?$/, '')
    .replace(/(?<!\s)\s+2>(&1|\/dev\/null)$/, '')

/** Whether a line can be allowed for a whole task. */
export const canBeAllowed = (line: string): boolean => (wordsOf(line)?.length ?? 0) > 0

/**
 * What a line brings besides one that the person has allowed: words that must stay within the task's
 * folders. Null where the allowed line doesn't cover it.
 */
export function wordsBeyond(allowed: string, line: string): readonly string[] | null {
  if (line === allowed) return []
  const [known, given] = [wordsOf(allowed), wordsOf(line)]
  if (!known || !given) return null
  if (isCommit(known)) return messagesBeyond(known, given)
  const [head] = DOES_THE_SAME.exec(known.join(' ')) ?? []
  if (head === undefined || !`${given.join(' ')} `.startsWith(`${head} `)) return null
  const beyond = given.slice(head.split(' ').length).filter((word) => !known.includes(word))
  const isHeld = known.every((word) => !HOLDS_BACK.test(bare(word)) || given.includes(word))
  const isNew = (word: string) =>
    isOption(word) && !(RUNS_TESTS.test(head) && PICKS_TESTS.test(word))
  // A package manager may hand its words to a second shell, without their quotes.
  return isHeld && !beyond.some((word) => isNew(word) || DOES_MORE.test(word)) ? beyond : null
}

const isCommit = ([program, action]: readonly string[]) => program === 'git' && action === 'commit'

/** Only what a commit says may differ. */
function messagesBeyond(known: readonly string[], given: readonly string[]) {
  const isMessage = (at: number) => /^(?:-[aqs]*m|--message)$/.test(known[at - 1] ?? '')
  const isSame = known.every((word, at) => word === given[at] || isMessage(at))
  return isSame && known.length === given.length
    ? given.filter((word, at) => word !== known[at])
    : null
}

const GETS_WORDS = new RegExp(`^${SCRIPT}$`)
const BEFORE_PROGRAM = /^(?:(?:cross-env|c8|nyc|\w+=\S*) )+/
const RUNS_FILE = /^(?:node|tsx|python3?) [\w./-]+(?: |$)/

/**
 * Whether the scripts behind an allowed line do the same with more words. Their last command gets those: of
 * `make test` it would make something else.
 */
export const takeWords = (scripts: readonly Script[]): boolean =>
  scripts
    .filter(({ name }) => GETS_WORDS.test(name))
    .map(({ text }) => (text.split(/[;|&]/).at(-1) ?? '').trim().replace(BEFORE_PROGRAM, ''))
    .every((last) => DOES_THE_SAME.test(last) || RUNS_FILE.test(last))

/** The shell makes other words of these. */
const IS_OPEN = /[*?[]|(^|[=:])~/
export const isOpen = (word: string) => IS_OPEN.test(word.replaceAll(QUOTED, ''))

/** A place on another computer, such as `ann@example.org:shop`. */
const IS_REMOTE = /^[^/:]*[@.][^/:]*:(?!:)/

/** The places in the task that a word may name. Null where nobody can say, or it leads outside by its look. */
export function placesNamedBy(word: string): readonly string[] | null {
  const text = bare(word)
  if (isOpen(word) || IS_REMOTE.test(text)) return null
  // After a link, the folder above is another one than the path says.
  return text.split('/').includes('..') ? null : text.split(/[=:@,]/).filter((part) => part !== '')
}
