import { findProgram } from '../../../node/find-program'
import { Refusal } from '../../workbench/refusal'
import { personsPlaces } from '../../workbench/tools/environment'

/** Names that belong to this server, or to whatever started it. */
const OWN = /^(BRISEL|VEKKO|VERDILE|VITEST|npm)_/

/** A person's own environment: it is their terminal. */
export const environmentForPerson = (): Record<string, string> => ({
  ...Object.fromEntries(
    Object.entries({ ...process.env, ...personsPlaces() }).flatMap(([name, value]) =>
      value === undefined || OWN.test(name) ? [] : [[name, value]],
    ),
  ),
  TERM: 'xterm-256color',
  COLORTERM: 'truecolor',
})

/** The shell that a person has chosen, as a path. Without a choice it is the first of those that are there. */
export function shellFor(choice: string, offered: readonly string[]): string {
  const own = process.env.SHELL ?? process.env.ComSpec ?? ''
  const isFree = choice === 'auto' || choice === ''
  const wanted = choice === 'system' ? [own] : isFree ? [...offered, own, 'sh'] : [choice]
  // A missing program would "start", and end with code 1.
  for (const name of wanted) {
    const path = findProgram(name)
    if (path) return path
  }
  throw new Refusal(409, `“${choice}” is not installed on this computer. Choose another shell.`)
}
