const listed = (names: string): ReadonlySet<string> => new Set(names.trim().split(/\s+/))

/** With one more word these run, remove or send something else. */
const WORD_FOR_WORD = listed(`
  sudo doas su env xargs nohup time timeout nice ionice setsid stdbuf watch parallel
  eval exec command builtin source . sh bash zsh dash ksh fish cmd powershell pwsh busybox
  rm rmdir unlink shred find dd kill pkill killall ssh scp rsync curl wget docker podman kubectl
  make gmake ninja just task rake ant gradle gradlew mvn mvnw
  gh glab aws az gcloud terraform tofu pulumi heroku fly flyctl firebase netlify supabase vercel wrangler`)

const GIT_WORD_FOR_WORD = listed(
  'rm clean restore checkout reset stash rebase config bisect submodule push branch tag remote worktree',
)

/** What comes from elsewhere runs its own programs. */
const FETCHES = listed('install i add get update upgrade')

const PACKAGE_MANAGERS = listed('npm yarn pnpm bun')

/** These run the program that comes next, or a script of the package. */
const RUNNERS = listed('npx pnpx bunx uvx pipx yarn pnpm bun')

/** And these the file that comes next. */
const INTERPRETERS = listed('node deno bun tsx ts-node python python3 ruby perl php')

const STARTS_PROGRAM =
  /^--?(exec|ok|extcmd|eval|command|rsh|to-command|use-compress-program|upload-pack|receive-pack)/

/** Options that keep a program from what it would do without them. */
const HOLDS_BACK = /^(-n|--(dry-run|check|list|diff|help|version|no-.+))$/

const DOES_MORE = process.platform === 'win32' ? /[;|&$`<>(){}\\\r\n%^']/ : /[;|&$`<>(){}\\\r\n]/
const QUOTED = /'[^']*'|"[^"]*"/g

/** As the shell will see them, but with their quotes. Null where a line can hold a second command. */
function wordsOf(line: string): readonly string[] | null {
  const hasLooseQuote = /['"]/.test(line.replaceAll(QUOTED, ''))
  if (DOES_MORE.test(line) || hasLooseQuote) return null
  return line.match(/(?:[^\s'"]|'[^']*'|"[^"]*")+/g) ?? []
}

const bare = (word: string) => word.replaceAll(/['"]/g, '')
const isOption = (word: string) => bare(word).startsWith('-') && bare(word) !== '--'
const programOf = (word = '') =>
  bare(word)
    .toLowerCase()
    .replace(/^.*\//, '')
    .replace(/\.(exe|cmd|bat)$/, '')

/** A line without what only shortens its output. */
export const withoutCut = (line: string): string =>
  line
    .trim()
    .replace(/\s*\|\s*(tail|head)(\s+-(n\s*)?\d+)?$/, '')
    .replace(/\s+2>&1$/, '')

/** Whether a line can be allowed for a whole task. */
export const canBeAllowed = (line: string): boolean => (wordsOf(line)?.length ?? 0) > 0

/**
 * What a line brings besides one that the person has allowed: words that must stay within the task's
 * folders. Null where the allowed line doesn't cover it.
 */
export function wordsBeyond(allowed: string, line: string): readonly string[] | null {
  if (line === allowed) return []
  const [known, given] = [wordsOf(allowed), wordsOf(line)]
  const head = known && headOf(known)
  if (!head || !given || head.some((word, at) => given[at] !== word)) return null
  const beyond = given.slice(head.length).filter((word) => !known.includes(word))
  const isHeld = known.every((word) => !HOLDS_BACK.test(bare(word)) || given.includes(word))
  const isSameDeed = !onlyStarts(known) || deedsIn(known) === deedsIn(given)
  return isHeld && isSameDeed && !beyond.some(isOption) ? beyond : null
}

/** Whether another program than the first does the work, as in `bundle exec rails test`. */
function onlyStarts(words: readonly string[]): boolean {
  const [program = '', action = ''] = words.map(programOf)
  // What follows these is told to a script of the package.
  if (PACKAGE_MANAGERS.has(program) && /^(run|test)$/.test(action)) return false
  return [RUNNERS, INTERPRETERS].some((all) => all.has(program)) || RUNS.test(action)
}

/** What such a program is to do stands in plain words, such as `deploy` or `db:drop`. Places look otherwise. */
const deedsIn = (words: readonly string[]) =>
  words.filter((word) => /^[a-z][\w:-]*$/i.test(bare(word))).join(' ')

const RUNS = /^(run|exec|dlx)$/

/** The program with what it is to do, such as `npm run build`. Null where every word counts. */
function headOf(words: readonly string[]): readonly string[] | null {
  const [program, action, third] = words.map(programOf)
  const isRun = RUNS.test(action ?? '')
  const started = isRun ? third : RUNNERS.has(program ?? '') ? action : program
  const length = (isRun ? 3 : 2) + (INTERPRETERS.has(started ?? '') && started !== program ? 1 : 0)
  const head = words.slice(0, length)
  const isWhole =
    [program, started].some((name = '') => WORD_FOR_WORD.has(name)) ||
    (program === 'git' ? GIT_WORD_FOR_WORD : FETCHES).has(action ?? '') ||
    head.some((word) => isOption(word) || word.includes('=')) ||
    words.some((word) => STARTS_PROGRAM.test(bare(word)))
  return isWhole ? null : head
}

/** The shell makes other words of these. */
const IS_OPEN = /[*?[]|(^|[=:])~/
/** A place on another computer, such as `ann@example.org:shop`. */
const IS_REMOTE = /^[^/:]*[@.][^/:]*:(?!:)/

/** The places in the task that a word may name. Null where nobody can say, or it leads outside by its look. */
export function placesNamedBy(word: string): readonly string[] | null {
  const text = bare(word)
  if (IS_OPEN.test(word.replaceAll(QUOTED, '')) || IS_REMOTE.test(text)) return null
  // After a link, the folder above is another one than the path says.
  return text.split('/').includes('..') ? null : text.split(/[=:@,]/).filter((part) => part !== '')
}
