// Holds that a component can be drawn wherever it loads: each class that it uses stands in the kit or in a
// sheet that its file imports. Also, that the list of the kit's sheets is whole, and that no rule slows down the
// whole page. `--fix` writes the imports.
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseSync } from 'vite'

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..')
const read = (path) => readFileSync(join(root, path), 'utf8')

function* files(folder) {
  for (const name of readdirSync(join(root, folder))) {
    const path = `${folder}/${name}`
    if (statSync(join(root, path)).isDirectory()) yield* files(path)
    else yield path
  }
}

const namesOf = (selector) => [...selector.matchAll(/\.([a-z][\w-]*)/gi)].map(([, name]) => name)

/** The classes that a sheet says something of, and those of them that a rule begins with: it draws them. */
function readSheet(path) {
  const css = read(path).replace(/\/\*[^]*?\*\//g, '')
  const selectors = (css.match(/[^{};]+(?=\{)/g) ?? []).flatMap((list) => list.split(','))
  const own = selectors.flatMap((selector) => namesOf(selector.trim().split(/[\s>+~]/)[0]))
  return {
    names: new Set(selectors.flatMap(namesOf)),
    // What is said of a state belongs to what is in it.
    own: new Set(own.filter((name) => !/^(is|has)-/.test(name))),
  }
}

/** Each node of a syntax tree below one. */
function* nodesBelow(node) {
  if (Array.isArray(node)) for (const one of node) yield* nodesBelow(one)
  else if (node && typeof node === 'object') {
    if (typeof node.type === 'string') yield node
    for (const [key, value] of Object.entries(node)) if (key !== 'parent') yield* nodesBelow(value)
  }
}

const isClassList = (node) =>
  (node.type === 'JSXAttribute' && /^class|ClassName$/.test(node.name.name)) ||
  (node.type === 'Property' && /^class|ClassName$/.test(node.key.name)) ||
  (node.type === 'CallExpression' && node.callee.name === 'cx')

/** The classes that an expression may come to. What it decides by is none. */
function* namesIn(node) {
  switch (node?.type) {
    case 'Literal':
      if (typeof node.value === 'string') yield* node.value.split(/\s+/)
      break
    case 'TemplateLiteral':
      // A part may begin or end in the middle of a name.
      for (const [at, { value }] of node.quasis.entries()) {
        const words = value.cooked.split(/\s+/)
        yield* words.slice(at > 0 ? 1 : 0, at < node.quasis.length - 1 ? -1 : undefined)
      }
      break
    case 'ConditionalExpression':
      yield* namesIn(node.consequent)
      yield* namesIn(node.alternate)
      break
    case 'LogicalExpression':
      if (node.operator !== '&&') yield* namesIn(node.left)
      yield* namesIn(node.right)
      break
    case 'CallExpression':
      if (node.callee.name === 'cx') for (const part of node.arguments) yield* namesIn(part)
      break
    case 'JSXExpressionContainer':
      yield* namesIn(node.expression)
      break
    case 'JSXAttribute':
    case 'Property':
      yield* namesIn(node.value)
  }
}

const classesOf = (program) =>
  new Set(
    [...nodesBelow(program)]
      .filter(isClassList)
      .flatMap((list) => [...namesIn(list)])
      .filter(Boolean),
  )

const pageFiles = [...files('renderer')]
const sheets = new Map(
  pageFiles.filter((path) => path.endsWith('.css')).map((path) => [path, readSheet(path)]),
)
const isOfKit = (path) => path.startsWith('renderer/ui/')
const kitNames = [...sheets].flatMap(([path, { names }]) => (isOfKit(path) ? [...names] : []))

const pathOf = (from, target) =>
  relative(root, resolve(root, dirname(from), target))
    .split(sep)
    .join('/')

/** Screens keep their sheets to themselves. */
const ownersOf = (path) =>
  /^renderer\/(brisel\/(views\/\w+|documents|code|app)|pages)\//.exec(path)?.[0] ?? ''

const commonLength = (one, other) => {
  const parts = other.split('/')
  return one.split('/').findIndex((part, at) => part !== parts[at])
}

/** The sheets that a file would have to import, each with the classes that it needs from there. */
function missingSheets(path) {
  const { program, module } = parseSync(path, read(path))
  const imported = module.staticImports.flatMap(({ moduleRequest }) => [
    ...(sheets.get(pathOf(path, moduleRequest.value))?.names ?? []),
  ])
  const known = new Set([...kitNames, ...imported])
  const missing = new Set([...classesOf(program)].filter((name) => !known.has(name)))
  const offers = [...sheets]
    .filter(([sheet]) => path.startsWith(ownersOf(sheet)))
    .toSorted(([one], [other]) => commonLength(other, path) - commonLength(one, path))
    .map(([sheet, { own }]) => ({ sheet, names: [...own].filter((name) => missing.has(name)) }))
  const found = []
  while (true) {
    const left = offers.map(({ sheet, names }) => ({
      sheet,
      names: names.filter((name) => missing.has(name)),
    }))
    const best = left.reduce((most, one) => (one.names.length > most.names.length ? one : most))
    if (best.names.length === 0) return found
    found.push(best)
    for (const name of best.names) missing.delete(name)
  }
}

/** Those of others come first: a file's own sheet may change them. */
function addImports(path, found) {
  const text = read(path)
  const { module } = parseSync(path, text)
  const isSheet = ({ moduleRequest }) => moduleRequest.value.endsWith('.css')
  const target = (sheet) => {
    const way = relative(dirname(path), sheet).split(sep).join('/')
    return way.startsWith('.') ? way : `./${way}`
  }
  const added = found
    .map(({ sheet }) => target(sheet))
    .toSorted((one, other) => other.split('/').length - one.split('/').length)
    .map((way) => `import '${way}'\n`)
  const first = module.staticImports.find(isSheet)
  const last = module.staticImports.at(-1)
  const at = first ? first.start : last ? last.end + 1 : 0
  writeFileSync(join(root, path), text.slice(0, at) + added.join('') + text.slice(at))
}

let broken = 0
for (const path of pageFiles) {
  if (!/\.tsx?$/.test(path) || /\.test\.tsx?$/.test(path) || isOfKit(path)) continue
  const found = missingSheets(path)
  if (found.length > 0 && process.argv.includes('--fix')) {
    addImports(path, found)
    continue
  }
  for (const { sheet, names } of found) {
    broken += 1
    console.error(`${path} must import ${sheet} for ${names.join(', ')}`)
  }
}

/** With one such rule, each key and each new element has the browser style much of the page anew. */
const COSTLY = [
  /:has\((?:[^()]|\([^()]*\))*(?::not\(|:empty|\)\s*[ >+~]\s*(?::not\(|\*))[^{;]*/g,
  /:has\((?:[^()]|\([^()]*\))*\)[^{;,]*[ >+~]\.(?:i|btn)(?![\w-])/g,
  /(?<![\w.#[-])(?:\*|[a-z]+\d?|:is\([^().#[]*\))\s*[+~]\s*\*/g,
]
for (const path of sheets.keys()) {
  const css = read(path).replace(/\/\*[^]*?\*\//g, '')
  for (const [selector] of COSTLY.flatMap((costly) => [...css.matchAll(costly)])) {
    broken += 1
    console.error(`${path}: name a class instead in ${selector.trim()} (docs/speed.md)`)
  }
}

/** Where two sheets draw the same class, each screen looks different once the other one has loaded. */
const drawnBy = new Map()
for (const path of sheets.keys()) {
  if (!path.startsWith('renderer/brisel/')) continue
  const rules = read(path)
    .replace(/\/\*[^]*?\*\//g, '')
    .replace(/@[^{;]*\{(?:[^{}]|\{[^{}]*\})*\}/g, '')
    .replace(/\([^{}]*\)/g, '()')
  const names = new Set(
    [...rules.matchAll(/(?<=^|[},])\s*\.([\w-]+)\s*(?=[,{])/g)].map(([, name]) => name),
  )
  for (const name of names) {
    const other = drawnBy.get(name)
    if (other) {
      broken += 1
      console.error(`${path}: .${name} is drawn by ${other} already`)
    }
    drawnBy.set(name, path)
  }
}

const BREAKPOINTS = 'renderer/lib/page/breakpoints.json'
const allowedEdges = new Set(
  Object.entries(JSON.parse(read(BREAKPOINTS))).flatMap(([side, edges]) =>
    // Windows may be a part of a pixel wide: the two sides of an edge must not meet.
    Object.values(edges).flatMap((edge) => [
      `max-${side}: ${edge - 0.02}px`,
      `min-${side}: ${edge}px`,
    ]),
  ),
)
for (const path of sheets.keys()) {
  const css = read(path).replace(/\/\*[^]*?\*\//g, '')
  for (const [query] of css.matchAll(/@media[^{]*/g)) {
    for (const [, edge] of query.matchAll(/\(([^()]*(?:width|height)[^()]*)\)/g)) {
      if (allowedEdges.has(edge.trim())) continue
      broken += 1
      console.error(
        `${path}: the layout changes at the sizes in ${BREAKPOINTS}, not at (${edge}). Write ${[...allowedEdges].join(', ')}`,
      )
    }
  }
}

const listed = read('renderer/ui/sheets.ts')
for (const path of sheets.keys()) {
  if (!isOfKit(path) || path.startsWith('renderer/ui/gallery/')) continue
  if (listed.includes(`'${path.replace('renderer/ui/', './')}'`)) continue
  broken += 1
  console.error(`renderer/ui/sheets.ts must list ${path}`)
}
if (broken > 0) process.exit(1)
