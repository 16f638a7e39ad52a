/*
 * Runs the release script under python3 with a fake `uv`, to show that a failed install keeps the
 * old environment and a good one replaces it whole.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { writeProgram } from '../launch/fixtures/trial'
import { lockedServerInstallArgs } from './server-release-install'

const hasPython = spawnSync('python3', ['--version']).status === 0

it.skipIf(!hasPython)('replaces a server as a whole, or leaves the old one in its place', () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-release-'))
  const environment = join(folder, 'tools/brisel-server')
  const uv = join(folder, 'uv')
  // The fake creates a file named after the package before it exits with STATUS, so a failed
  // install also leaves something to undo.
  writeProgram(
    uv,
    `#!/bin/sh
case "$2" in
dir) echo ${folder}/tools ;;
install) head -1 "$SSL_CERT_FILE"; mkdir -p ${environment} && touch ${environment}/$3 && exit $STATUS ;;
esac
`,
  )
  const roots = join(folder, 'roots.pem')
  writeFileSync(roots, 'our root\n')
  mkdirSync(environment, { recursive: true })
  writeFileSync(join(environment, 'old'), '')
  /** As `uv run` would run it. */
  const install = (STATUS: string) => {
    const args = lockedServerInstallArgs(uv, ['tool', 'install', 'new', '--force'])
    // Cuts off what is meant for `uv run` itself; the rest goes to the script.
    const [script = '', ...rest] = args.slice(args.findIndex((arg) => arg.endsWith('.py')))
    expect(existsSync(script)).toBe(true)
    const options = { env: { ...process.env, STATUS }, encoding: 'utf8' } as const
    return spawnSync('python3', [script, '--ca-file', roots, ...rest], options)
  }
  // The script answers 2 where uv gave 1. The printed line shows that the roots reached uv through
  // SSL_CERT_FILE.
  expect(install('1')).toMatchObject({ status: 2, stdout: 'our root\n' })
  expect(readdirSync(environment)).toEqual(['old'])
  expect(install('0').status).toBe(0)
  expect(readdirSync(environment)).toEqual(['new'])
  // Without `--keep-replaced` no copy of the old environment stays beside the new one.
  expect(readdirSync(join(folder, 'tools'))).toEqual(['brisel-server'])
  rmSync(folder, { recursive: true })
})
