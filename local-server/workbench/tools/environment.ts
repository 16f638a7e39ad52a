import { parseRecord, readText } from '../../../shared/json'

/**
 * Names that belong to this server or to the program that started it, and what looks like a secret. With CDPATH, `cd`
 * would go elsewhere than it says.
 */
const LEFT_OUT =
  /^(CDPATH$|GIT_(?!SSH|ASKPASS)|BRISEL|VEKKO|VERDILE|npm_|NODE_|VITEST|ELECTRON)|KEY|TOKEN|SECRET|PASSW|CREDENTIAL/i

/**
 * Where the person's own programs keep what they know of them, where this server was given a home of its
 * own. Null for what they have not set.
 */
export const personsPlaces = (): Readonly<Record<string, string | undefined>> =>
  Object.fromEntries(
    Object.entries(parseRecord(process.env.BRISEL_PERSON_PLACES ?? '') ?? {}).map(
      ([name, place]) => [name, readText(place)],
    ),
  )

/** What programs get that work on a person's code: their own environment, in which nobody can be asked. */
export const environmentForPrograms = (): Record<string, string | undefined> => ({
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !LEFT_OUT.test(name))),
  ...personsPlaces(),
  GIT_TERMINAL_PROMPT: '0',
  GIT_OPTIONAL_LOCKS: '0',
  GIT_PAGER: 'cat',
  PAGER: 'cat',
  GIT_EDITOR: 'true',
  GIT_SEQUENCE_EDITOR: 'true',
})
