// However an update ends, the next start works: with the old server and page or with the new ones.
// BRISEL_KILLS=200 tries it that often, at moments of chance.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { expect, test } from 'vitest'
import { packRelease } from '../../main/updates/page/pack-release'
import {
  hasPython,
  openPackageWorld,
  type PackageWorld,
} from '../../main/updates/server/testing/package-world'
import { releaseHost } from '../../stand-ins/release-host'

const root = join(import.meta.dirname, '../..')
const program = join(root, 'dist/trials/updating-app.js')

/** What the app tells shortly before each of its steps. Null kills it at a moment of chance. */
const MOMENTS = [
  'server_updater_update_available',
  'server_updater_new_version_failed',
  'server_updater_successfully_updated',
  'ui_updater_downloading_ui',
  'ui_updater_activated_ui',
] as const
/**
 * Unset, zero or unreadable values fall back to one kill for each moment. With 3, only the first
 * three moments are tried; with 200, all the kills come at random times.
 */
const kills = Number(process.env['BRISEL_KILLS']) || MOMENTS.length
const isLong = kills > MOMENTS.length
const LONGEST_UPDATE_MS = 2500

interface Start {
  readonly moment: 'started' | 'updated'
  readonly isRunning: boolean
  readonly page: string | null
}

/** The app, and what it says as it goes. */
function launch() {
  // The environment is passed on as it is at this call, so the tests must fill `process.env`
  // before they launch.
  const app = spawn(process.execPath, [program], { env: process.env, cwd: root })
  let said = ''
  for (const output of [app.stdout, app.stderr]) output.on('data', (text) => (said += String(text)))
  // Also ends when the app has exited, so that a crash doesn't use up the whole minute. Whoever
  // needs the text itself must look for it again, as `tells` does.
  const until = (text: string) =>
    expect
      .poll(() => said.includes(text) || app.exitCode !== null, { interval: 5, timeout: 60_000 })
      .toBe(true)
  return {
    app,
    said: () => said,
    until,
    async tells(moment: Start['moment']): Promise<Start> {
      await until(`{"moment":"${moment}"`)
      const line = said.split('\n').find((text) => text.startsWith(`{"moment":"${moment}"`))
      if (!line) throw new Error(said)
      return JSON.parse(line) as Start
    },
  }
}

/** The app alone, as by a fault of its own, or all that belongs to it, as by a power cut. */
async function kill(app: ChildProcess, world: PackageWorld, isPowerCut: boolean): Promise<void> {
  // Listens before the kill, as the exit could otherwise be missed.
  const ended = new Promise((resolve) => app.on('exit', resolve))
  // The list is read before the first kill, while the processes still belong together. Each line
  // begins with the process number, which is all that `parseInt` takes from it.
  const pids = isPowerCut ? world.trial.processes().map((line) => Number.parseInt(line, 10)) : []
  for (const pid of [app.pid ?? 0, ...pids]) {
    try {
      process.kill(pid, 'SIGKILL')
    } catch {
      // It has just ended by itself.
    }
  }
  await ended
}

/**
 * The project's own configuration is left out, since it builds the page from `renderer/`. This
 * builds a program for Node, at the path that `launch` runs.
 */
const buildProgram = () =>
  build({
    root,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: {
      ssr: join(root, 'tests/trials/tools/updating-app.ts'),
      outDir: join(root, 'dist/trials'),
      target: 'node20',
    },
  })

/**
 * Serves releases of the page from a folder. They are signed with a key made for this run, and the
 * app learns the public half through `env`.
 */
async function openReleases(folder: string) {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  const host = releaseHost(join(folder, 'public'))
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  const key = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
  return {
    env: {
      OTA_UI: 'on',
      BRISEL_OTA_MANIFEST_URL: `${url}/latest.json`,
      BRISEL_OTA_TEST_PUBLIC_KEY: key,
    },
    // The page consists of its version alone. It is packed into the folder that the host serves,
    // so a running app can find it at once.
    publish(version: string) {
      const page = join(folder, version)
      mkdirSync(page, { recursive: true })
      writeFileSync(join(page, 'index.html'), version)
      packRelease(page, join(folder, 'public'), url, { version }, privateKey)
    },
    close: () => host.close(),
  }
}

test.skipIf(!hasPython)(
  'a server that refuses our key is found out by the next start, too',
  async () => {
    await buildProgram()
    const world = await openPackageWorld()
    const uv = join(world.trial.folder, '.local/bin/uv')
    const install = (version: string) =>
      spawnSync(uv, ['tool', 'install', `brisel-server==${version}`])
    try {
      Object.assign(process.env, {
        BRISEL_SERVER_CHANNEL: 'pypi',
        BRISEL_SERVER_MIN_VERSION: '1.0',
      })
      world.release('1.1', 'unauthorized')
      world.release('1.0')
      install('1.0')
      // As an app leaves it that ends between the start of the new server and its first question.
      const environment = join(world.tools, 'brisel-server')
      const note = { environment, previous: { from: 'index', version: '1.0' }, isInstalled: true }
      // Moves 1.0 aside before 1.1 is installed in its place. The old environment stays on the
      // disk, and the note tells the next start which version came before.
      renameSync(environment, `${environment}-replaced`)
      install('1.1')
      writeFileSync(join(world.trial.folder, 'brisel/server-update.json'), JSON.stringify(note))
      const next = launch()
      expect(await next.tells('started')).toMatchObject({ isRunning: true })
      expect(world.installed()).toBe('1.0')
      await kill(next.app, world, true)
    } finally {
      for (const line of world.trial.processes()) process.kill(Number.parseInt(line, 10), 'SIGKILL')
      await world.end()
    }
  },
)

test.skipIf(!hasPython)(
  `starts after each of ${kills} kills`,
  async () => {
    await buildProgram()
    const world = await openPackageWorld()
    const releases = await openReleases(join(world.trial.folder, 'releases-of-pages'))
    Object.assign(process.env, releases.env, {
      BRISEL_SERVER_CHANNEL: 'pypi',
      BRISEL_SERVER_MIN_VERSION: '1.0',
      LOG_LEVEL: 'INFO',
    })
    // Both lists grow with each round. A kill may fall before or after a switch, so a start may
    // show any page published so far, or none, and any server version that works.
    const pages: (string | null)[] = [null]
    const sound = ['1.0']
    try {
      world.release('1.0')
      const install = [world.trial.folder, '.local/bin/uv'].join('/')
      const first = spawn(install, ['tool', 'install', 'brisel-server==1.0'])
      await new Promise((resolve) => first.on('exit', resolve))

      for (let round = 1; round <= kills; round += 1) {
        const version = `1.${round}`
        // Rounds 2, 6, 10 and so on release a server that refuses to work. In the short run, round
        // 2 is the one that waits for `server_updater_new_version_failed`, so the two must stay in
        // step.
        const isBroken = round % 4 === 2
        world.release(version, isBroken ? 'refuse' : 'serve')
        if (!isBroken) sound.push(version)
        pages.push(`2.27.1.1.${round}`)
        releases.publish(`2.27.1.1.${round}`)

        const running = launch()
        const start = await running.tells('started')
        // What the app said is compared as well, though any text will do, so that a failure shows
        // it.
        expect([start, running.said()]).toEqual([
          { moment: 'started', isRunning: true, page: expect.toBeOneOf(pages) },
          expect.any(String),
        ])
        expect(sound).toContain(world.installed())
        if (isLong) await wait(Math.random() * LONGEST_UPDATE_MS)
        else await running.until(MOMENTS[round - 1] ?? '')
        // Odd rounds kill the app alone, and what it started may live on into the next round. Even
        // rounds end everything.
        await kill(running.app, world, round % 2 === 0)
      }
      // Nobody disturbs this last start, so it has to arrive at the newest page and the newest
      // server that works.
      const last = launch()
      expect(await last.tells('updated')).toMatchObject({ isRunning: true, page: pages.at(-1) })
      expect(sound.at(-1)).toBe(world.installed())
      await kill(last.app, world, true)
    } finally {
      // Ends whatever is left before the world is taken down, also when an expectation failed
      // halfway.
      for (const line of world.trial.processes()) process.kill(Number.parseInt(line, 10), 'SIGKILL')
      releases.close()
      await world.end()
    }
  },
  isLong ? 3_600_000 : undefined,
)
