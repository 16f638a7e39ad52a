import { commandsIn } from './shell-line'

const NAMES_TESTS = /\b(test|tests|spec|check|pytest|vitest|jest|mocha)\b/
/** With these, a test is a file or a word. */
const RUNS_NONE =
  /^(test|\[+|cat|head|tail|less|ls|grep|rg|find|sed|awk|echo|printf|wc|diff|stat|cd|mkdir|touch|cp|mv|rm|git)$/
/** What follows lets a failure through. */
const PASSES_ON = new Set(['&&', '|', ')', '}', ''])

const begins = (command: string, tests: readonly string[]) =>
  tests.some((test) => `${command} `.startsWith(`${test} `))

/** Whether a line runs what the project calls its tests, also in one of its folders. */
export const runsOwnTests = (line: string, tests: readonly string[]): boolean =>
  commandsIn(line).some(({ words }) => begins(words.join(' '), tests))

/** Whether tests run whose outcome the exit code of the whole line tells. */
export function tellsOfTests(line: string, tests: readonly string[]): boolean {
  const commands = commandsIn(line)
  const last = commands.findLastIndex(
    ({ words }) =>
      begins(words.join(' '), tests) ||
      (NAMES_TESTS.test(words.join(' ')) && !RUNS_NONE.test(words[0] ?? '')),
  )
  const after = commands.slice(last, -1)
  return last !== -1 && after.every(({ end }) => PASSES_ON.has(end))
}

const TELLS_OF_PROJECT =
  /(^|\/)(readme|changelog|changes|history|news|release.?notes|licen[cs]e|notice|authors|contribut\w+|code_of_conduct|security)(|[^/]*\.(md|markdown|rst|adoc|txt))$/i
const IS_GUIDE = /^(docs?\/.+|[^/]+)\.(md|markdown|rst|adoc)$/i

/** Whether a file can make tests fail. What a project tells people of itself is for nobody else. */
export const isTested = (path: string): boolean =>
  !TELLS_OF_PROJECT.test(path) && !IS_GUIDE.test(path)
