// Holds the import rules of the house: which folder may import which. Types count as imports too.
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseSync } from 'vite'

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..')

/** The rooms of the main process, from the top floor down: each may import only what lies below. */
const mainFloors = [
  ['main/html-lint'],
  ['main/boot'],
  ['main/window'],
  ['main/browser', 'main/coding', 'main/updates'],
  ['main/account'],
  ['main/connectors'],
  ['main/server'],
  ['main/keychain'],
  ['main/home'],
  ['main/system'],
]

/** The rooms of the local server, in the same way. What is played knows the agent, never the other way round. */
const serverFloors = [
  ['index'],
  ['server'],
  ['routes'],
  ['coding', 'schedules', 'publishing', 'export'],
  ['choose-agent'],
  ['practice'],
  ['agent'],
  ['documents'],
  ['stores'],
  ['models'],
  ['store'],
  ['connectors'],
  ['mcp', 'workbench', 'comments', 'http', 'speak', 'launch', 'desktop'],
  ['reading'],
  ['office', 'raw.d'],
  ['phrases'],
].map((rooms) => rooms.map((room) => `local-server/${room}`))
/** Its tests start all of it, wherever they lie. */
const SERVER_TESTS = 'local-server/testing'
const isServerTest = (path) => /^local-server\/(?:.*\.test|testing\/\w+)\.ts$/.test(path)

/** The floors of the workspace's page, from the top down. Each may import what lies below. */
const workspaceFloors = [
  ['renderer/brisel/app'],
  ['renderer/brisel/views', 'renderer/brisel/documents', 'renderer/brisel/code'],
  ['renderer/brisel/components'],
  ['renderer/brisel/state'],
  ['renderer/brisel/api'],
  ['renderer/brisel/lib'],
]
/**
 * The rooms of the page's state, from the top down. All other folders in it belong to a subject each, and
 * may import any of these.
 */
const stateRooms = [
  ['send'],
  ['settle'],
  ['account', 'navigation'],
  ['data'],
  ['beside', 'dialogs', 'settings-dialog', 'home-request', 'route-paths'],
  ['store'],
].map((rooms) => rooms.map((room) => `renderer/brisel/state/${room}`))
const pageGround = ['renderer/lib', 'renderer/platform', 'shared']

/**
 * From the most particular folder to the least; each may import itself and what it lists. What falls
 * through to a null stands in a folder that has no place in the house yet.
 */
const rules = [
  // No screen knows another: what two of them need lies below.
  ...readdirSync(join(root, 'renderer/brisel/views')).map((view) => [
    `renderer/brisel/views/${view}`,
    below(1),
  ]),
  ...stateRooms.flatMap((rooms, floor) =>
    rooms.flatMap((room) => {
      const allowed = [...stateRooms.slice(floor + 1).flat(), ...below(3)]
      return [room, `${room}.ts`].map((home) => [home, allowed])
    }),
  ),
  ...workspaceFloors.flatMap((rooms, floor) => rooms.map((room) => [room, below(floor)])),
  [
    'renderer/pages',
    ['renderer/brisel/api', 'renderer/brisel/lib', 'renderer/brand', 'renderer/ui', ...pageGround],
  ],
  ['renderer/brand', ['renderer/ui', ...pageGround]],
  // They run apart from the page, and it trusts them with nothing.
  ['renderer/frames', ['shared']],
  ['renderer/lib', ['renderer/platform', 'shared']],
  ['renderer/ui', ['renderer/lib/i18n', 'renderer/lib/page/touch', 'shared']],
  ['renderer/platform', ['shared']],
  ['renderer/brisel', null],
  ['renderer', ['renderer', 'shared']],
  // Pages that nobody here wrote run in it. It has no business with connections and their secrets.
  [
    'main/browser',
    ['main/account', 'main/server', 'main/home', 'main/system', 'node', 'shell', 'shared'],
  ],
  ...mainFloors.flatMap((rooms, floor) =>
    rooms.map((room) => [room, [...mainFloors.slice(floor + 1).flat(), 'node', 'shell', 'shared']]),
  ),
  ['main/index.ts', ['main', 'node', 'shell', 'shared']],
  ['main', null],
  ['shell', ['shared']],
  [SERVER_TESTS, ['local-server', 'node', 'shared']],
  ...serverFloors.flatMap((rooms, floor) =>
    rooms.flatMap((room) => {
      const allowed = [...serverFloors.slice(floor + 1).flat(), 'node', 'shared']
      return [room, `${room}.ts`].map((home) => [home, allowed])
    }),
  ),
  ['local-server', null],
  ['node', ['shared']],
  // The hosted service runs a local server for each visitor of its page.
  ['stand-ins/hosted-service', ['local-server', 'node', 'shared']],
  ['stand-ins', ['node', 'shared']],
  ['shared', []],
  [
    'tests',
    ['main', 'shell', 'shared', 'node', 'local-server', 'stand-ins', 'renderer', 'scripts'],
  ],
]

/** What a floor of the workspace may import. Only its top leads to the first run's pages. */
function below(floor) {
  const rooms = workspaceFloors.slice(floor + 1).flat()
  const look = floor < 4 ? ['renderer/ui', 'renderer/brand'] : []
  return [...(floor === 0 ? ['renderer/pages'] : []), ...rooms, ...look, ...pageGround]
}

const inside = (path, folder) => path === folder || path.startsWith(`${folder}/`)

function* sources(folder) {
  for (const name of readdirSync(join(root, folder))) {
    const path = `${folder}/${name}`
    if (statSync(join(root, path)).isDirectory()) yield* sources(path)
    else if (/\.tsx?$/.test(name)) yield path
  }
}

/** Rooms in which importing a module starts nothing: `renderer/brisel/state/start.ts` lists what begins. */
const quietRooms = ['renderer/brisel/state', 'renderer/brisel/lib', 'renderer/lib']
/** The code is formatted: what stands at the edge of a line runs with the import. */
const BEGINS_AT_ONCE = /^(?:\w+\.)?(?:subscribe|addEventListener|setInterval|on[A-Z]\w*)\(.*/m

/** @returns {string[]} the relative imports of a file, as paths below the root */
function importsOf(path) {
  const text = readFileSync(join(root, path), 'utf8')
  const { module } = parseSync(path, text)
  const targets = [
    ...module.staticImports.map((entry) => entry.moduleRequest.value),
    ...module.staticExports.flatMap((entry) =>
      entry.entries.flatMap((item) => (item.moduleRequest ? [item.moduleRequest.value] : [])),
    ),
    ...module.dynamicImports.map((entry) =>
      text.slice(entry.moduleRequest.start, entry.moduleRequest.end).replace(/^['"`]|['"`]$/g, ''),
    ),
  ]
  return targets
    .filter((target) => target.startsWith('.'))
    .map((target) =>
      relative(root, resolve(root, dirname(path), target))
        .split(sep)
        .join('/'),
    )
}

/** What each file imports. */
const imports = new Map()
let broken = 0
for (const top of [
  'main',
  'shell',
  'shared',
  'node',
  'local-server',
  'stand-ins',
  'renderer',
  'tests',
]) {
  for (const path of sources(top)) {
    const targets = importsOf(path)
    imports.set(path, targets)
    const isQuiet = quietRooms.some((room) => inside(path, room)) && !path.includes('.test.')
    const begins = isQuiet && BEGINS_AT_ONCE.exec(readFileSync(join(root, path), 'utf8'))
    if (begins) {
      broken += 1
      console.error(`${path} begins something when it is imported: ${begins[0]}`)
    }
    const room = isServerTest(path) ? SERVER_TESTS : path
    const rule = rules.find(([folder]) => inside(room, folder))
    if (!rule) continue
    const [home, allowed] = rule
    if (!allowed) {
      broken += 1
      console.error(`${path} lies in none of the rooms that scripts/check-imports.mjs knows`)
      continue
    }
    for (const target of targets) {
      if (inside(target, home) || allowed.some((folder) => inside(target, folder))) continue
      broken += 1
      console.error(
        `${path} must not import ${target}: ${home} may import ${allowed.join(', ') || 'nothing else'}`,
      )
    }
  }
}

const endings = ['', '.ts', '.tsx', '/index.ts', '/index.tsx']
const finished = new Set()
/** Follows the imports of a file, and tells of every way that leads back to where it came from. */
function follow(path, trail) {
  if (trail.includes(path)) {
    broken += 1
    console.error(`A circle: ${[...trail.slice(trail.indexOf(path)), path].join(' → ')}`)
    return
  }
  if (finished.has(path)) return
  for (const target of imports.get(path)) {
    const file = endings.map((ending) => target + ending).find((name) => imports.has(name))
    if (file) follow(file, [...trail, path])
  }
  finished.add(path)
}
for (const path of imports.keys()) follow(path, [])
if (broken > 0) process.exit(1)
