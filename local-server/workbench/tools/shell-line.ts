const QUOTED = /'[^']*'|"(?:\\.|[^"\\])*"/g
/** A file that is written like this may well tell of commands. */
const HERE_TEXT = /<<-?\s*(['"]?)(\w+)\1(.*)\n[\s\S]*?\n\t*\2$/gm
const IN_SHELL = /\b(?:ba|da|z)?sh\s+-\w*c\s+(['"])([\s\S]*?)\1/g
const REDIRECTION = /[\d&]?[<>]+&?\s*\S+/g
const BETWEEN = /(&&|\|\|?|[;&\n(){}`])/

const BEFORE_PROGRAM = /^(\w+=.*|if|then|else|elif|while|until|do|!|time|env|exec|command)$/

interface ShellCommand {
  /** From the program on, without quoted texts. */
  readonly words: readonly string[]
  /** What parts it from the next one. */
  readonly end: string
}

/** The commands of a line, as far as they can be told without a shell. */
export function commandsIn(line: string): readonly ShellCommand[] {
  const parts = line
    .replaceAll(HERE_TEXT, '$3')
    .replaceAll(IN_SHELL, ';$2;')
    .replaceAll(QUOTED, 'text')
    .replaceAll(REDIRECTION, '')
    .split(BETWEEN)
  return parts.flatMap((part, at) => {
    const words = part.trim().split(/\s+/)
    const program = words.findIndex((word) => !BEFORE_PROGRAM.test(word))
    const isCommand = at % 2 === 0 && program !== -1 && words[program] !== ''
    return isCommand ? [{ words: words.slice(program), end: parts[at + 1] ?? '' }] : []
  })
}
