import { QUIETLY } from '../../../node/git'
import { bare, isOpen, wordsOf } from './leave'

/** A line that only reads, as it is to run, and the words that name what it reads. */
export interface Look {
  readonly line: string
  readonly places: readonly string[]
  /** It can tell of all that its repository holds. */
  readonly isGit: boolean
}

interface Habits {
  /** Options that only say what is shown, and how. No other is taken. */
  readonly flags?: RegExp
  /** Those whose next word belongs to them. */
  readonly valued?: RegExp
  /** What the first word has to be, where it names no place. */
  readonly text?: RegExp
  /** Put in before all other words. */
  readonly own?: readonly string[]
}

const ANY = /^/

/**
 * A repository can name programs that compare its files, or check a commit's signature: some formats with a
 * "G" ask for that.
 */
const COMMITS: Habits = {
  flags: new RegExp(
    `^(?:${[
      String.raw`-(?:\d+|[bpsuwzM]|[nU]\d+)`,
      String.raw`--(?:abbrev|color|decorate|diff-filter|find-renames|max-count|skip|stat|unified|word-diff)(?:=[\w,]+)?`,
      '--(?:after|author|before|date|grep|since|until)=.*',
      '--(?:format|pretty)=(?:oneline|short|medium|full|fuller|reference|[^G]*%[^G]*)',
      '--(?:name-only|name-status|numstat|shortstat|summary|oneline|graph|patch|no-patch|quiet)',
      '--(?:all|branches|cached|staged|(?:no-)?merges|first-parent|follow|reverse)',
      String.raw`--(?:abbrev-commit|check|exit-code|ignore-[\w-]+|minimal|no-color|no-renames)`,
    ].join('|')})$`,
  ),
  valued: /^(?:-[nSG]|--(?:after|author|before|grep|since|until))$/,
  own: ['--no-ext-diff', '--no-textconv'],
}

/** Not `-R`, which follows links out of the folder. */
const FINDS = 'acEFGHhiIlLnoPqrsvwxz'
const SEARCH: Habits = {
  flags: new RegExp(
    `^(?:-[${FINDS}]*(?:[ABCm]?\\d+)?|--(?:cached|color=\\w+|(?:exclude|exclude-dir|include)=.*))$`,
  ),
  valued: new RegExp(`^-[${FINDS}]*[ABCm]$`),
  text: ANY,
}

const GIT: ReadonlyMap<string, Habits> = new Map([
  ['branch', { flags: /^--show-current$/, text: /^$/ }],
  ['diff', COMMITS],
  ['grep', SEARCH],
  ['log', COMMITS],
  ['show', COMMITS],
  [
    'status',
    {
      flags:
        /^-(?:[bsz]+|u\w*)$|^--(?:branch|ignored|long|porcelain|short|untracked-files)(?:=\w+)?$/,
    },
  ],
])

const ENDS: Habits = { flags: /^-(?:\d+|[cn][-+]?\d*|[qv])$|^--(?:bytes|lines)=[-+]?\d+$/ }

const PROGRAMS: ReadonlyMap<string, Habits> = new Map([
  ['cat', { flags: /^-[AbEensTtv]+$/ }],
  [
    'find',
    {
      flags: /^-(?:a|and|empty|not|o|or|print|prune)$/,
      valued: /^-(?:i?name|i?path|maxdepth|mindepth|mmin|mtime|size|type)$/,
    },
  ],
  // What Git keeps for itself can hold a password, in the address that it fetches from.
  ['grep', { ...SEARCH, own: ['--exclude-dir=.git'] }],
  ['head', ENDS],
  ['ls', { flags: /^-[AaBCcdFfGghiklmnopQqRrSstUuvXx1]+$|^--(?:all|almost-all|color=\w+)$/ }],
  ['pwd', {}],
  ['sed', { flags: /^-n$/, text: /^(?:(?:\d+|\$)(?:,(?:\d+|\$))?p(?:;|$))+$/ }],
  ['tail', ENDS],
  ['wc', { flags: /^-[cLlmw]+$/ }],
])

/** In a folder that looks like a repository, Git would take that one's word for what to run. */
const SETTINGS = [...QUIETLY, '-c', 'safe.bareRepository=explicit', '-c', 'submodule.recurse=false']

/**
 * Commands, and every second time what joins them. After others, such as `;`, a command also runs where going to
 * another folder has failed, and would look at other files than it says.
 */
const JOINED = /(?:'[^']*'|"[^"]*"|[^'"|&])+|&&|\|/g

/** What a line looks at that can't write, send or start anything, whatever its options. Null for all others. */
export function lookIn(line: string): Look | null {
  const parts = line.match(JOINED) ?? []
  const looks = parts.flatMap((part, at) => (at % 2 === 0 ? [lookOf(part)] : []))
  const known = looks.filter((look) => look !== null)
  if (parts.length % 2 === 0 || parts.join('') !== line || known.length < looks.length) return null
  return {
    line: parts.map((part, at) => looks[at / 2]?.line ?? part).join(' '),
    places: known.flatMap(({ places }) => places),
    isGit: known.some(({ isGit }) => isGit),
  }
}

function lookOf(line: string): Look | null {
  const [program = '', ...words] = wordsOf(line) ?? []
  if (program !== 'git') {
    // On Windows, a file of the project's could have such a name.
    const habits = process.platform === 'win32' ? undefined : PROGRAMS.get(program)
    return habits ? lookWith(habits, [program], words) : null
  }
  const [action = '', ...rest] = words[0] === '--no-pager' ? words.slice(1) : words
  const habits = GIT.get(action)
  return habits ? lookWith(habits, ['git', ...SETTINGS, action], rest) : null
}

function lookWith(
  { flags, valued, text, own = [] }: Habits,
  start: readonly string[],
  words: readonly string[],
): Look | null {
  const named: string[] = []
  // The shell would make several words of these, and some of them could be options.
  if (words.some((word) => isOpen(word) && !/^--(?:exclude|include)/.test(word))) return null
  let areOptions = true
  for (let at = 0; at < words.length; at += 1) {
    const word = bare(words[at] ?? '')
    if (word === '--') areOptions = false
    else if (!/^-./.test(word)) named.push(words[at] ?? '')
    else if (areOptions && valued?.test(word)) at += 1
    else if (!areOptions || !flags?.test(word)) return null
  }
  const [first] = named
  if (text && first !== undefined && !text.test(bare(first))) return null
  const isGit = start[0] === 'git'
  const places = text ? named.slice(1) : named
  return { line: [...start, ...own, ...words].join(' '), places, isGit }
}
