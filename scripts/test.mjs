// Everything that must hold, in one run: format, lint, types, import rules, unused code, tests.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from './build.mjs'
import { ensureBrowser, ensurePackages, root } from './setup.mjs'

ensurePackages()
process.env.BRISEL_BROWSER = ensureBrowser()

const bin = (name) => join(root, 'node_modules', name)
const checks = [
  ['format', [bin('oxfmt/bin/oxfmt'), '--check', '.']],
  ['lint', [bin('oxlint/bin/oxlint'), '--deny-warnings']],
  ['types: node', [bin('typescript/bin/tsc'), '-p', 'tsconfig.node.json']],
  ['types: page', [bin('typescript/bin/tsc'), '-p', 'tsconfig.page.json']],
  ['types: tests', [bin('typescript/bin/tsc'), '-p', 'tsconfig.tests.json']],
  ['types: window', [bin('typescript/bin/tsc'), '-p', 'shell/tsconfig.pages.json']],
  ['types: shared', [bin('typescript/bin/tsc'), '-p', 'tsconfig.shared.json']],
  ['imports', [join(root, 'scripts/check-imports.mjs')]],
  ['unused code', [bin('knip/bin/knip.js'), '--no-progress']],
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

/** Runs the tests with their own reporter on screen, and reads the counts from its report file. */
function tests() {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-tests-'))
  const report = join(folder, 'report.json')
  const args = [
    bin('vitest/vitest.mjs'),
    'run',
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ]
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [...args, ...process.argv.slice(2)], {
      cwd: root,
      stdio: 'inherit',
    })
    child.on('close', (code) => {
      const counts = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : null
      rmSync(folder, { recursive: true, force: true })
      resolve({
        passed: counts?.numPassedTests ?? 0,
        // A run that breaks outside any test still counts as one failure.
        failed: Math.max(counts?.numFailedTests ?? 0, code === 0 ? 0 : 1),
      })
    })
  })
}

const held = await Promise.all(checks.map(check))
build({ web: true })
const { passed, failed } = await tests()
const broken = held.filter((ok) => !ok).length
console.log(`${passed + held.length - broken} passed, ${failed + broken} failed`)
process.exit(failed + broken === 0 ? 0 : 1)
