// Everything that must hold, in one run: format, lint, types, import and style rules, unused code, tests.
import { spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, resolve } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { ensureBrowser, ensurePackages, root } from './setup.mjs'
import { inTurn } from './turn.mjs'

const wanted = process.argv.slice(2)
const unknown = wanted.find((name, at) => !isOption(name, at) && !hasTests(name))
if (unknown) {
  console.error(`No test file has “${unknown}” in its path.`)
  process.exit(1)
}

process.env.BRISEL_BROWSER = ensureBrowser()
await inTurn(ensurePackages)

/** The test runner takes any of its own, and what follows one may be its value. */
function isOption(name, at) {
  return name.startsWith('-') || /^-[^=]+$/.test(wanted[at - 1] ?? '')
}

/** Whoever misspells a path needn't wait for a build and all checks to hear of it. */
function hasTests(name) {
  const part = relative(root, resolve(name.replace(/:\d+$/, ''))).toLowerCase()
  const folders = 'main shell shared node local-server stand-ins renderer tests'.split(' ')
  return folders.some((folder) =>
    readdirSync(join(root, folder), { recursive: true })
      .map((file) => join(folder, file).toLowerCase())
      .some((file) => /\.test\.tsx?$/.test(file) && file.includes(part)),
  )
}

const bin = (name) => join(root, 'node_modules', name)
/** What these found out stays for the next run, beside what is committed. */
const notes = (name) => join(root, '.cache', name)
const types = (config) => {
  const file = notes(`types/${config.replaceAll('/', '-')}.tsbuildinfo`)
  return [bin('typescript/bin/tsc'), '-p', config, '--incremental', '--tsBuildInfoFile', file]
}
const unused = (name, ...options) => {
  const kept = ['--cache', '--cache-location', notes(name)]
  return [bin('knip/bin/knip.js'), '--no-progress', ...kept, ...options]
}
const forTestsAlone = '--production --config knip.shipped.jsonc --include files,exports,types'
const checks = [
  ['format', [bin('oxfmt/bin/oxfmt'), '--check', '.']],
  ['lint', [bin('oxlint/bin/oxlint'), '--deny-warnings']],
  ['types: node', types('tsconfig.node.json')],
  ['types: page', types('tsconfig.page.json')],
  ['types: tests', types('tsconfig.tests.json')],
  ['types: window', types('shell/tsconfig.pages.json')],
  ['types: shared', types('tsconfig.shared.json')],
  ['imports', [join(root, 'scripts/check-imports.mjs')]],
  ['styles', [join(root, 'scripts/check-styles.mjs')]],
  ['unused code', unused('unused')],
  ['code for tests alone', unused('for-tests-alone', ...forTestsAlone.split(' '))],
]

/** Runs one check and prints what it said only when it failed. */
function check([name, args]) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
    const output = []
    child.stdout.on('data', (chunk) => output.push(chunk))
    child.stderr.on('data', (chunk) => output.push(chunk))
    child.on('close', (code) => {
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name}`)
      if (code !== 0) console.log(Buffer.concat(output).toString())
      resolve(code === 0)
    })
  })
}

const isWatched = process.stdout.isTTY

/** What somebody can read of an error: where the test runner was by then helps nobody. */
const plainLines = (text) =>
  stripVTControlCharacters(text)
    .split('\n')
    .filter((line) => !/^ +at .*(?:node_modules|<anonymous>)/.test(line))

/** Tells of each failure in a line, and what it said first below. */
function tellFailures({ testResults }) {
  for (const { name, message, assertionResults } of testResults) {
    const file = relative(root, name)
    const failed = assertionResults.filter(({ status }) => status === 'failed')
    if (failed.length === 0 && message)
      console.log(`FAILED ${file}\n${stripVTControlCharacters(message)}`)
    for (const { fullName, failureMessages } of failed) {
      const said = plainLines(failureMessages[0] ?? '').map((line) => line.slice(0, 300))
      console.log(`FAILED ${file}: ${fullName}\n  ${said.slice(0, 12).join('\n  ')}`)
    }
  }
}

/**
 * Runs tests and counts them. Who watches sees them go by; a log gets the failures alone. What they put
 * among temporary files goes with them: programs that are killed leave theirs behind.
 */
function tests(args) {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-tests-'))
  // A database that root starts runs as somebody else, who has a folder in here.
  chmodSync(folder, 0o711)
  const report = join(folder, 'report.json')
  const reporters = [`--reporter=${join(root, 'scripts/test-report.mjs')}`]
  if (isWatched) reporters.push('--reporter=dot')
  return new Promise((resolve) => {
    const child = spawn(
      process.execPath,
      [bin('vitest/vitest.mjs'), 'run', ...reporters, ...args],
      {
        cwd: root,
        env: {
          ...process.env,
          NODE_ENV: 'test',
          TMPDIR: folder,
          BRISEL_TEST_REPORT: report,
          BRISEL_TEST_NOTES: notes(`tests/${args.join()}`),
        },
        stdio: isWatched ? 'inherit' : ['ignore', 'ignore', 'pipe'],
      },
    )
    const errors = []
    child.stderr?.on('data', (chunk) => errors.push(chunk))
    child.on('close', (code) => {
      const counts = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : null
      try {
        rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
      } catch {
        // A program that is only just ending may still write there.
      }
      // A run that breaks outside any test still counts as one failure.
      const failed = Math.max(counts?.numFailedTests ?? 0, code === 0 ? 0 : 1)
      const files = (counts?.testResults ?? []).filter((file) => file.status === 'failed')
      if (failed > 0 && !isWatched) {
        if (counts) tellFailures(counts)
        const said = plainLines(Buffer.concat(errors).toString()).join('\n')
        if (files.length === 0) console.log(`FAILED outside of any test\n${said}`)
      }
      resolve({ passed: counts?.numPassedTests ?? 0, failed, files: files.map(({ name }) => name) })
    })
  })
}

/** More than that is no accident of a busy machine. */
const MOST_AGAIN = 4

/** Files in which something failed at first and held by itself. */
const heldAgain = []

/**
 * Where everything runs at once, a machine at its limit can make a test fail that holds. What failed runs
 * once more by itself: it has been told of by then, and stays in the log.
 */
async function withSecondTry(run) {
  const { files } = run
  if (files.length === 0 || files.length > MOST_AGAIN) return run
  const names = files.map((file) => relative(root, file))
  const again = await tests(names)
  if (again.failed > 0) return run
  heldAgain.push(...names)
  return { passed: run.passed + run.failed, failed: 0 }
}

/** What needs no built app runs while it is being built. The journeys want the machine for themselves. */
async function allTests() {
  const quick = tests(['--project=node', '--project=page'])
  await Promise.all([buildApart(), quick, holding])
  const journeys = await tests(['--project=journeys'])
  return [await withSecondTry(await quick), await withSecondTry(journeys)]
}

/** In a process of its own: a build keeps the one that it runs in from hearing of anything else. */
function buildApart() {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(root, 'scripts/build.mjs')], {
      cwd: root,
      stdio: 'inherit',
    })
    child.on('close', (code) => (code === 0 ? resolve() : process.exit(1)))
  })
}

const holding = Promise.all(checks.map(check))
const runs = wanted.length > 0 ? [await buildApart().then(() => tests(wanted))] : await allTests()
const held = await holding
const broken = held.filter((ok) => !ok).length
const sum = (count) => runs.reduce((total, run) => total + run[count], 0)
const failed = sum('failed') + broken
if (heldAgain.length > 0) {
  console.log(`Failed at first, held when run again by itself: ${heldAgain.join(', ')}`)
}
console.log(`${sum('passed') + held.length - broken} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
