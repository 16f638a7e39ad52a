import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'
import { Refusal } from '../refusal'

/** Names that belong to this server, or to whatever started it. */
const OWN = /^(BRISEL|VEKKO|VERDILE|VITEST|npm)_/

/** A person's own environment: it is their terminal. */
export const environmentForPerson = (): Record<string, string> => ({
  ...Object.fromEntries(
    Object.entries(process.env).flatMap(([name, value]) =>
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
  for (const name of wanted) {
    const path = findProgram(name)
    if (path) return path
  }
  throw new Refusal(409, `“${choice}” is not installed on this computer. Choose another shell.`)
}

/** The package that makes terminals "starts" a missing program, which then ends with code 1. */
export function findProgram(name: string): string | undefined {
  if (name === '') return undefined
  const folders = isAbsolute(name) ? [''] : (process.env.PATH ?? '').split(delimiter)
  const endings = process.platform === 'win32' ? ['', '.exe', '.cmd'] : ['']
  return folders
    .flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
    .find((path) => {
      try {
        accessSync(path, constants.X_OK)
        return true
      } catch {
        return false
      }
    })
}
