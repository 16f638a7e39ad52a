/*
 * Builds the unpacked package on Linux and runs the program out of it on a made-up machine, where
 * the home is new and the first node in PATH fails at once. The build has to come first, since the
 * later runs take their files from its output. One run must start the server and leave a picture,
 * one must be refused for its debugging port, and one reads a PDF with the Node that the package
 * brings along.
 */
import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

const ROOT = join(import.meta.dirname, '../..')
const APP = join(ROOT, 'dist/package/usr/lib/verdile-brisel/packed')
const SAMPLE = join(ROOT, 'local-server/reading/samples/letter.pdf')

const run = promisify(execFile)

/** A person's machine: a new home, and a Node that is of no use. */
async function newMachine() {
  const home = await mkdtemp(join(tmpdir(), 'brisel-installed-'))
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
  const bin = join(home, 'bin')
  await mkdir(bin)
  await writeFile(join(bin, 'node'), '#!/bin/sh\nexit 9\n', { mode: 0o755 })
  const { PATH = '', BRISEL_BROWSER = '' } = process.env
  // This becomes the whole environment of the started programs, so no other variable of the
  // machine running the test can help them.
  return { HOME: home, PATH: bin + delimiter + PATH, BRISEL_BROWSER, BRISEL_HEADLESS: '1' }
}

test.runIf(process.platform === 'linux')(
  'the app starts from what is in its package, with all that it needs',
  async () => {
    await run(process.execPath, [join(ROOT, 'scripts/package.mjs'), '--unpacked'])
    const env = await newMachine()
    const program = join(APP, 'bin/brisel')

    const picture = join(env.HOME, 'first.png')
    const { stdout } = await run(program, { env: { ...env, BRISEL_SCREENSHOT: picture } })
    expect(stdout).toMatch(/brisel-server \S+ on port \d+/)
    expect((await readFile(picture)).length).toBeGreaterThan(10_000)

    const driven = run(program, ['--remote-debugging-port=1'], { env })
    await expect(driven).rejects.toMatchObject({
      code: 1,
      stderr: expect.stringContaining('does not start with --remote-debugging-port'),
    })

    const reader = join(APP, 'dist/node/document-reader.js')
    const read = await run(join(APP, 'runtime/node'), [reader, SAMPLE, '1000'], { env })
    expect(read.stdout).toContain('Rüben & Co')
  },
)
