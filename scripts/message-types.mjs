// Writes two files beside the texts. Run it after changing an English text; with --check it only tells
// whether they are up to date.
// messages.ts: the key and the arguments of every English text, so that a misspelt key or a missing
// argument fails to compile.
// home.json: what the home screen says in English, so that it waits for no other text.
import { TYPE, parse } from '@formatjs/icu-messageformat-parser'
import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..')
const locales = join(root, 'shared/i18n/locales')
const english = join(locales, 'en')

/**
 * What the home screen says as soon as it stands there, and what may go wrong by then. A text that is
 * missing here comes a moment late.
 */
const saidAtHome = [
  'chat.attachmentThumbnail',
  'chat.chatView.errors',
  'chat.composer',
  'chat.notionPicker.addFailed',
  'chat.notionPicker.opening',
  'chat.notionPicker.title',
  'chat.ownWork',
  'chat.taskModes',
  'chat.taskRows',
  'code.reasoning',
  'code.taskActions',
  'library.customMcp.error.unreachable',
  'models',
  'projects.messages.displayToggle',
  'projects.messages.httpRefusal',
  'projects.messages.modelCatalog',
  'projects.messages.settingsTransform',
  'projects.messages.surface',
  'projects.messages.time',
  'projects.messages.vekkoErrors',
  'projects.projectPicker',
  'projects.scheduleRunNotice',
  'projects.scheduleStatus',
  'setup.checklist',
  'shell.appShell',
  'shell.common',
  'shell.gallery',
  'shell.home',
  'shell.loadStatus',
  'shell.notices',
  'shell.search',
  'shell.serverHelp.starting',
  'shell.sidebar',
  'shell.taskMenu',
  'shell.ui',
  'shell.workspace',
  'shell.workspaceMode',
]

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

const catalogues = Object.fromEntries(
  namespaces.map((name) => [name, JSON.parse(readFileSync(join(english, `${name}.json`), 'utf8'))]),
)

const lines = namespaces.flatMap((namespace) => {
  const texts = [...textsOf(catalogues[namespace])]
  return [
    `  ${namespace}: {`,
    ...texts.map(([key, text]) => `    ${quoted(key)}: ${argumentsOf(text)}`),
    '  }',
  ]
})

const types = `// Written by scripts/message-types.mjs from the English texts: do not edit by hand.

/** A text without arguments. */
type None = null
type Printed = string | number
type Moment = Date | number
type Choice<Known extends string> = Known | (string & {}) | number

export interface Messages {
${lines.join('\n')}
}
`

/** The part of a group of texts that lies at one of these paths. */
function pick(group, paths) {
  const names = new Set(paths.map(([name]) => name))
  return Object.fromEntries(
    Object.entries(group)
      .filter(([name]) => names.has(name))
      .map(([name, value]) => {
        const below = paths.filter(([first]) => first === name).map(([, ...rest]) => rest)
        return [name, below.some((rest) => rest.length === 0) ? value : pick(value, below)]
      }),
  )
}

const atHome = pick(
  catalogues,
  saidAtHome.map((path) => path.split('.')),
)

const files = { 'messages.ts': types, 'home.json': `${JSON.stringify(atHome, null, 2)}\n` }
for (const [name, source] of Object.entries(files)) {
  const path = join(locales, name)
  if (!process.argv.includes('--check')) writeFileSync(path, source)
  else if (readFileSync(path, 'utf8') !== source) {
    console.error(`${name} is out of date: run node scripts/message-types.mjs`)
    process.exit(1)
  }
}
