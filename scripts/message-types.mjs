// Writes shared/i18n/locales/messages.ts: the key and the arguments of every English text, so that a
// misspelt key or a missing argument fails to compile. Run it after changing an English text;
// with --check it only tells whether the file is up to date.
import { TYPE, parse } from '@formatjs/icu-messageformat-parser'
import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..')
const english = join(root, 'shared/i18n/locales/en')
const target = join(root, 'shared/i18n/locales/messages.ts')

function* textsOf(group, path = '') {
  for (const [key, value] of Object.entries(group)) {
    if (typeof value === 'string') yield [path + key, value]
    else yield* textsOf(value, `${path}${key}.`)
  }
}

const quoted = (text) => `'${text.replaceAll('\\', '\\\\').replaceAll("'", "\\'")}'`

/** Offers the known cases to the editor, yet takes any value: "other" is there for the rest. */
const choiceOf = (options) => {
  const cases = Object.keys(options).filter((name) => name !== 'other')
  return `Choice<${cases.map(quoted).join(' | ') || 'string'}>`
}

/** The stricter use wins where a text uses one argument twice: a count can also be printed. */
const strictness = (type) => (type === 'Printed' ? 0 : type.startsWith('Choice') ? 1 : 2)

function collect(elements, found) {
  for (const element of elements) {
    const { type, value: name, options } = element
    if (type === TYPE.literal || type === TYPE.pound) continue
    const wanted =
      type === TYPE.argument
        ? 'Printed'
        : type === TYPE.select
          ? choiceOf(options)
          : type === TYPE.date || type === TYPE.time
            ? 'Moment'
            : 'number'
    const known = found.get(name)
    if (!known || strictness(wanted) > strictness(known)) found.set(name, wanted)
    for (const option of Object.values(options ?? {})) collect(option.value, found)
  }
  return found
}

function argumentsOf(text) {
  const found = [...collect(parse(text, { ignoreTag: true }), new Map())]
  if (found.length === 0) return 'None'
  return `{ ${found.map(([name, type]) => `${name}: ${type}`).join('; ')} }`
}

const namespaces = readdirSync(english)
  .map((file) => file.replace('.json', ''))
  .toSorted()

const lines = namespaces.flatMap((namespace) => {
  const catalogue = JSON.parse(readFileSync(join(english, `${namespace}.json`), 'utf8'))
  const texts = [...textsOf(catalogue)]
  return [
    `  ${namespace}: {`,
    ...texts.map(([key, text]) => `    ${quoted(key)}: ${argumentsOf(text)}`),
    '  }',
  ]
})

const source = `// Written by scripts/message-types.mjs from the English texts: do not edit by hand.

/** A text without arguments. */
type None = null
type Printed = string | number
type Moment = Date | number
type Choice<Known extends string> = Known | (string & {}) | number

export interface Messages {
${lines.join('\n')}
}
`

if (!process.argv.includes('--check')) writeFileSync(target, source)
else if (readFileSync(target, 'utf8') !== source) {
  console.error(
    'shared/i18n/locales/messages.ts is out of date: run node scripts/message-types.mjs',
  )
  process.exit(1)
}
