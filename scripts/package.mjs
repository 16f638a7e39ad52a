// Makes what people install: `dist/verdile-brisel-VERSION-ARCHITECTURE.deb`, for the system it runs on.
// `--unpacked` leaves in `dist/package` what would be in it. `--kind` names another build kind than "prod".
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { parseArgs } from 'node:util'
import { gzipSync } from 'node:zlib'
import { build } from './build.mjs'
import { root } from './setup.mjs'

const NAME = 'verdile-brisel'
const ARCHITECTURES = { x64: 'amd64', arm64: 'arm64' }

/** The runtime that comes along: distributions have older ones, or none. */
const NODE = {
  version: '24.24.0',
  x64: 'sha512-xYN4A7XAcYxmqIBttSk7fqc+bJzsZoID7vOkRt0Q15P21Sjc9NdoOQWk94YYs8LQNaCUhN7P0Kz0quC7Q6+/TA==',
  arm64:
    'sha512-pxQg6NSyNSbDkc/kp1M+AiVWL5piml+GwA7qVlho/cwdJ/7EHbxWGlyM4rnaDtsSN6opRIRQb3mt0tzoslDotQ==',
}

/** The programs that run on people's machines. The built stand-ins stay out. */
const PROGRAMS = ['main.js', 'coding-pty-host.js', 'brisel-server.js', 'document-reader.js']

/** It draws pages of PDF files, of which the server reads the text and the pictures alone. */
const CANVAS = '@napi-rs/canvas'
const PDF_PARTS =
  /^(package\.json|LICENSE|cmaps|standard_fonts|wasm|legacy|legacy\/build|legacy\/build\/pdf(\.worker)?\.mjs|(cmaps|standard_fonts|wasm)\/.*)?$/

const tree = join(root, 'dist/package')
const app = join(tree, 'usr/lib', NAME, 'packed')

const { values: options } = parseArgs({
  options: {
    kind: { type: 'string', default: 'prod' },
    unpacked: { type: 'boolean', default: false },
  },
})

const architecture = ARCHITECTURES[process.arch]
if (process.platform !== 'linux' || !architecture) {
  console.error('Packages are made on Debian or Ubuntu, for the kind of machine that makes them.')
  process.exit(1)
}
await build()
// It may only just have been installed.
const { loadConfigFromFile, runnerImport } = await import('vite')
const { BUILD_APP_VERSION: version, BUILD_HOSTED_DOMAIN: domain } = await load(
  'shared/build-channel.gen.ts',
)
const { normalizeBuildKind } = await load('shared/updates/channels.ts')
const buildKind = normalizeBuildKind(options.kind, '--kind')

rmSync(tree, { recursive: true, force: true })
const parts = neededParts()
layOutApp(parts)
layOutPackages(await packagesApart())
layOutRuntime()
layOutForSystem(parts)
if (options.unpacked) console.log(relative(process.cwd(), tree))
else pack()

/** The module's own values, though it is written in TypeScript. */
async function load(file) {
  const settings = { configFile: false, root, logLevel: 'error' }
  return (await runnerImport(join(root, file), settings)).module
}

function write(path, content, mode = 0o644) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  chmodSync(path, mode)
}

/** A text from `scripts/debian`, with its gaps filled in. */
function written(name, values = {}) {
  const text = readFileSync(join(root, 'scripts/debian', name), 'utf8')
  return Object.entries(values).reduce(
    (all, [gap, value]) => all.replaceAll(`{${gap}}`, value),
    text,
  )
}

// --- The app ---------------------------------------------------------------------------------

/** What the programs load, now or later. An installed app offers nothing for practice. */
function neededParts() {
  const built = JSON.parse(readFileSync(join(root, 'dist/node-parts.json'), 'utf8'))
  const all = built.filter(({ isPractice }) => !isPractice)
  const needed = new Set(PROGRAMS)
  for (const file of needed) {
    const { loads } = all.find((part) => part.file === file) ?? { loads: [] }
    for (const next of loads) if (all.some((part) => part.file === next)) needed.add(next)
  }
  return all.filter(({ file }) => needed.has(file))
}

function layOutApp(needed) {
  cpSync(join(root, 'dist/renderer'), join(app, 'dist/renderer'), { recursive: true })
  for (const { file } of needed) {
    cpSync(join(root, 'dist/node', file), join(app, 'dist/node', file))
  }
  const about = { name: 'brisel', version, type: 'module', private: true }
  write(join(app, 'package.json'), `${JSON.stringify(about)}\n`)
  write(join(app, 'dist/packaged.json'), '{}\n')
  write(join(app, 'resources/build-config.json'), `${JSON.stringify({ buildKind })}\n`)
  cpSync(join(root, 'assets'), join(app, 'resources/assets'), { recursive: true })
  write(join(app, 'bin/brisel'), written('brisel'), 0o755)
}

// --- Packages that are not built in ----------------------------------------------------------

/** Those that the build leaves apart, with all that they need. */
async function packagesApart() {
  const asked = { command: 'build', mode: 'production' }
  const { config } = await loadConfigFromFile(asked, join(root, 'vite.node.config.ts'))
  const names = new Set(config.ssr.external)
  for (const name of names) {
    const file = join(root, 'node_modules', name, 'package.json')
    const { dependencies, optionalDependencies } = JSON.parse(readFileSync(file, 'utf8'))
    for (const next of Object.keys({ ...dependencies, ...optionalDependencies })) {
      // What was made for other systems is not installed here.
      if (next !== CANVAS && existsSync(join(root, 'node_modules', next))) names.add(next)
    }
  }
  return names
}

function layOutPackages(names) {
  for (const name of names) {
    const from = join(root, 'node_modules', name)
    // Little is left out of the others: packages keep what they run in folders of any name.
    const isNeeded = (path) =>
      name === 'pdfjs-dist' ? PDF_PARTS.test(path) : !/\.(map|d\.[cm]?ts)$/.test(path)
    cpSync(from, join(app, 'node_modules', name), {
      recursive: true,
      filter: (path) => isNeeded(relative(from, path)),
    })
  }
}

// --- The runtime -----------------------------------------------------------------------------

function layOutRuntime() {
  const runtime = join(app, 'runtime')
  mkdirSync(runtime, { recursive: true })
  const unpack = (depth, file) =>
    execFileSync('tar', ['xzf', fetchNode(), '-C', runtime, `--strip-components=${depth}`, file])
  unpack(2, 'package/bin/node')
  unpack(1, 'package/LICENSE')
  // To look at what is in the package, nobody needs a smaller one.
  if (!options.unpacked) execFileSync('strip', ['--strip-unneeded', join(runtime, 'node')])
}

/** Once for all packages that are made here. */
function fetchNode() {
  const name = `node-linux-${process.arch}`
  const file = join(root, '.cache', `${name}-${NODE.version}.tgz`)
  if (!existsSync(file)) {
    mkdirSync(dirname(file), { recursive: true })
    const where = ['--silent', '--pack-destination', dirname(file)]
    const stdio = ['ignore', 'ignore', 'inherit']
    execFileSync('npm', ['pack', `${name}@${NODE.version}`, ...where], { stdio })
  }
  const digest = createHash('sha512').update(readFileSync(file)).digest('base64')
  if (`sha512-${digest}` === NODE[process.arch]) return file
  rmSync(file)
  throw new Error(`${name} is not the runtime that was chosen.`)
}

// --- What the system wants to know -----------------------------------------------------------

function layOutForSystem(needed) {
  const share = join(tree, 'usr/share')
  mkdirSync(join(tree, 'usr/bin'), { recursive: true })
  symlinkSync(`../lib/${NAME}/current/bin/brisel`, join(tree, 'usr/bin/brisel'))
  write(join(share, 'applications', `${NAME}.desktop`), written('brisel.desktop'))
  write(join(tree, 'usr/lib', NAME, 'apparmor'), written('apparmor'))
  const icon = readFileSync(join(root, 'assets/icon.png'))
  write(join(share, 'icons/hicolor/256x256/apps', `${NAME}.png`), icon)

  const others = licences(needed)
  const packages = others.map(({ who }) => who).join('\n')
  const copyright = written('copyright', { version, node: NODE.version, packages })
  write(join(share, 'doc', NAME, 'copyright'), copyright)
  const texts = others.map(({ who, text }) => `${who}\n\n${text}\n`).join(`\n${'-'.repeat(72)}\n\n`)
  write(join(share, 'doc', NAME, 'licences.txt.gz'), gzipSync(texts, { level: 9 }))

  const maintainer = process.env.BRISEL_MAINTAINER ?? `Verdile <support@${domain}>`
  const control = { version, architecture, maintainer, size: String(sizeInKilobytes()) }
  write(join(tree, 'DEBIAN/control'), written('control', control))
  write(join(tree, 'DEBIAN/postinst'), written('postinst', { version }), 0o755)
  write(join(tree, 'DEBIAN/postrm'), written('postrm'), 0o755)
}

/** Of all packages that come along, whether built in or apart. */
function licences(needed) {
  const lock = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const builtIn = needed.flatMap(({ packages }) => packages)
  return Object.entries(lock.packages).flatMap(([path, about]) => {
    const name = path.replace(/^.*node_modules\//, '')
    const isThere = path !== '' && !name.startsWith(CANVAS) && existsSync(join(root, path))
    if (!isThere || (about.dev && !builtIn.includes(name))) return []
    return [
      { who: `${name} ${about.version}: ${about.license}`, text: licenceIn(join(root, path)) },
    ]
  })
}

/** Some have none, but name those of what they contain. */
function licenceIn(folder) {
  const names = readdirSync(folder, { recursive: true }).filter(
    (name) => !/node_modules/.test(name),
  )
  const licence = names.filter((name) => /(^|\/)(licen[cs]e|copying|notice)[^/]*$/i.test(name))
  const files = licence.length > 0 ? licence : names.filter((name) => /^readme/i.test(name))
  return files
    .map((name) => join(folder, name))
    .filter((file) => statSync(file).isFile())
    .map((file) => readFileSync(file, 'utf8').trim())
    .join('\n\n')
}

function sizeInKilobytes() {
  return readdirSync(tree, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile())
    .map((file) => Math.ceil(statSync(join(file.parentPath, file.name)).size / 1024))
    .reduce((sum, size) => sum + size, 0)
}

// --- The package -----------------------------------------------------------------------------

function pack() {
  const file = join(root, 'dist', `${NAME}-${version}-${architecture}.deb`)
  execFileSync('chmod', ['-R', 'u=rwX,go=rX', tree])
  execFileSync('dpkg-deb', ['--root-owner-group', '-Zxz', '--build', tree, file], {
    env: { ...process.env, ...timeOfSources() },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  rmSync(tree, { recursive: true, force: true })
  console.log(`${relative(process.cwd(), file)}, ${Math.round(statSync(file).size / 1e6)} MB`)
}

/** The same sources give the same package. */
function timeOfSources() {
  if (process.env.SOURCE_DATE_EPOCH) return {}
  const asked = spawnSync('git', ['log', '-1', '--format=%ct'], { cwd: root, encoding: 'utf8' })
  return asked.status === 0 ? { SOURCE_DATE_EPOCH: asked.stdout.trim() } : {}
}
