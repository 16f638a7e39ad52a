/*
 * Drives checks, updates, repairs and rollbacks of the server end to end, with releases that the
 * tests publish and withdraw themselves. The tests share one installation and run in order, each
 * starting from whatever version the one before left standing. Most end by comparing the installed
 * version and whether the server runs, and after each one the tools folder must hold nothing but
 * the server.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { startServer } from '../../server/server-process'
import { isServerRunning } from '../../server/server-state'
import { stopServer } from '../../server/server-stop'
import { installRelease } from './install'
import { readVcsInfo } from './installed-source'
import { clearInterruptedInstall, noteReplacement } from './replaced-server'
import {
  recreateVenvIfUnsupportedPython,
  repairServerInstall,
  startServerAfterUpdate,
} from './server-repair'
import { checkForServerUpdate, maybeUpdateServer } from './server-updater'
import { hasPython, openPackageWorld, type PackageWorld } from './testing/package-world'

/**
 * Hoisted above the imports, so that both variables are set before any imported module can read
 * them. The process id keeps parallel runs apart.
 */
const repositories = vi.hoisted(() => {
  const root = `${process.env['TMPDIR'] ?? '/tmp'}/brisel-repositories-${process.pid}`
  process.env['BRISEL_SERVER_REPO'] = `${root}/brisel-server`
  process.env['VEKKO_REPO'] = `${root}/vekko-agent`
  return root
})

/** One machine for all of them: each finds the server that the one before has left. */
describe.skipIf(!hasPython)('an update of the server', () => {
  let world: PackageWorld
  let before = ''
  // Is not reset between tests, so every call to release gives a higher number than the last.
  let releases = 0
  const uv = () => join(world.trial.folder, '.local/bin/uv')
  const release = (mode?: string) => {
    releases += 1
    world.release(`1.${releases}`, mode)
    return `1.${releases}`
  }
  const standsAndRuns = () => [world.installed(), isServerRunning()]

  beforeAll(async () => {
    world = await openPackageWorld()
    await installRelease(uv(), { from: 'index', version: release() })
  })
  beforeEach(async () => {
    before = world.installed()
    // An earlier test may have withdrawn this version, so it is published again before the server
    // starts.
    world.release(before)
    await startServer()
  })
  // A kept copy ending in -replaced or -discarded would show up here, so this also proves that
  // each replacement was settled.
  afterEach(() => expect(readdirSync(world.tools)).toEqual(['brisel-server']))
  afterAll(async () => {
    await stopServer()
    expect(world.trial.processes()).toEqual([])
    await world.end()
  })

  it('puts a newer one in place, once', async () => {
    expect(await checkForServerUpdate()).toMatchObject({ updateAvailable: false })
    const newer = release()
    const found = { currentVersion: before, latestVersion: newer, component: 'brisel-server' }
    expect(await checkForServerUpdate()).toEqual({ updateAvailable: true, ...found })
    const result = { updated: true, previousVersion: before, newVersion: newer }
    expect(await maybeUpdateServer()).toEqual(result)
    expect(standsAndRuns()).toEqual([newer, true])
    expect(await maybeUpdateServer()).toEqual({ updated: false })
  })

  // The two modes fail at different points: the first does not start at all, while the second
  // passes the health check and is caught only by the probe that sends the key.
  it.each([
    ['refuse', /^New version failed to start: .*hand-off/],
    ['unauthorized', /auth mismatch/],
  ])('brings the old one back from one that would %s, without a network', async (mode, error) => {
    const newer = release(mode)
    // With the old version gone from the index, only the copy kept beside the new one can bring it
    // back.
    world.withdraw(before)
    expect(await maybeUpdateServer()).toEqual({
      updated: false,
      previousVersion: before,
      newVersion: newer,
      error: expect.stringMatching(error),
      outcome: 'rolled-back',
    })
    expect(standsAndRuns()).toEqual([before, true])
  })

  it('leaves all as it was where nothing can be installed', async () => {
    world.withdraw(release())
    expect(await maybeUpdateServer()).toMatchObject({ updated: false, error: expect.any(String) })
    // The server has to be running again, although replaceServer stops it before it installs.
    expect(standsAndRuns()).toEqual([before, true])
    const { BRISEL_PACKAGE_INDEX } = process.env
    process.env['BRISEL_PACKAGE_INDEX'] = 'http://127.0.0.1:1'
    expect(await checkForServerUpdate()).toEqual({ updateAvailable: false, error: true })
    expect(await maybeUpdateServer()).toEqual({ updated: false })
    // The index is still out of reach, so an answer without an error shows that the switch ends
    // the check first. Its value counts in capitals too.
    process.env['BRISEL_SERVER_DISABLE_AUTOUPDATE'] = 'TRUE'
    expect(await checkForServerUpdate()).toEqual({ updateAvailable: false })
    Object.assign(process.env, { BRISEL_PACKAGE_INDEX, BRISEL_SERVER_DISABLE_AUTOUPDATE: '' })
  })

  it('is taken back by the next start when the app was killed in the middle', async () => {
    await stopServer()
    const environment = join(world.tools, 'brisel-server')
    const previous = { from: 'index', version: before } as const
    // The state of an app killed halfway: the note is written, the old folder is moved aside and
    // the program is off the path. Without isInstalled in the note, clearInterruptedInstall puts
    // the folder back, restores the link and settles.
    noteReplacement({ environment, previous })
    renameSync(environment, `${environment}-replaced`)
    rmSync(join(world.trial.bin, 'brisel-server'))
    await clearInterruptedInstall()
    expect(await startServer()).toMatchObject({ ok: true })
    expect(standsAndRuns()).toEqual([before, true])

    await stopServer()
    const broken = { from: 'index', version: release('refuse') } as const
    // Now the note says that the new server stands whole, so clearInterruptedInstall leaves it in
    // place. The plain start then fails, and startServerAfterUpdate is what rolls back.
    noteReplacement({ environment, previous, isInstalled: true })
    await installRelease(uv(), broken, { keepReplaced: true })
    await clearInterruptedInstall()
    expect(await startServer()).toMatchObject({ ok: false })
    expect(await startServerAfterUpdate()).toMatchObject({ ok: true })
    expect(standsAndRuns()).toEqual([before, true])
  })

  it('is taken back by whoever starts the server, once nothing bars the way back', async () => {
    await stopServer()
    const environment = join(world.tools, 'brisel-server')
    noteReplacement({ environment, previous: { from: 'index', version: before } })
    const refusing = { from: 'index', version: release('unauthorized') } as const
    await installRelease(uv(), refusing, { keepReplaced: true })
    world.withdraw(before)
    // Bars both ways back: the kept folder is not found under its name, and the index no longer
    // has the old version.
    renameSync(`${environment}-replaced`, `${environment}-away`)
    expect(await startServerAfterUpdate()).toMatchObject({ ok: false })
    // The new server did start, but refused the key and was stopped again. The note survives the
    // failed rollback, which is what lets the next attempt succeed.
    expect(standsAndRuns()).toEqual([refusing.version, false])
    renameSync(`${environment}-away`, `${environment}-replaced`)
    expect(await startServerAfterUpdate()).toMatchObject({ ok: true })
    expect(standsAndRuns()).toEqual([before, true])
  })

  it('mends what is broken with the same release, and leaves other troubles alone', async () => {
    // A newer release is on offer throughout, so ending at the old version proves that a repair
    // does not update.
    release()
    expect(await recreateVenvIfUnsupportedPython()).toBe(false)
    expect(await repairServerInstall('a migration failed')).toBe(false)
    // A log that names no missing module is turned down before anything is stopped.
    expect(isServerRunning()).toBe(true)
    // Only the recorded interpreter version changes, which is enough to make the environment count
    // as unsupported and be installed afresh.
    writeFileSync(join(world.tools, 'brisel-server/pyvenv.cfg'), 'version_info = 3.11.7\n')
    expect(await recreateVenvIfUnsupportedPython()).toBe(true)
    expect(await repairServerInstall('No module named x')).toBe(true)
    // The repair stops the server and leaves starting it to the caller, hence false.
    expect(standsAndRuns()).toEqual([before, false])
  })

  it('follows the repositories from which it was installed', async () => {
    const commit = (name: string) => {
      const folder = join(repositories, name)
      if (!existsSync(folder)) execFileSync('git', ['init', '-q', '-b', 'main', folder])
      const git = (...args: readonly string[]) =>
        execFileSync('git', ['-C', folder, '-c', 'user.name=a', '-c', 'user.email=a@b', ...args])
      git('commit', '-q', '--allow-empty', '-m', 'next')
      // Moves v1 to the new commit each time. Being annotated, the tag has an id of its own, so
      // the check must look behind it to find the commit.
      git('tag', '-f', '-a', '-m', 'a tag is an object of its own', 'v1')
      return String(git('rev-parse', 'HEAD')).trim()
    }
    try {
      process.env['BRISEL_SERVER_REF'] = 'v1'
      const [brisel, vekko] = [commit('brisel-server'), commit('vekko-agent')]
      world.release(brisel)
      await installRelease(uv(), { from: 'git', brisel, vekko })
      expect(await checkForServerUpdate()).toMatchObject({ updateAvailable: false })
      // Only the server's repository moves on. The update must therefore change its commit and
      // keep the agent at the one it had.
      const next = commit('brisel-server')
      world.release(next)
      const seen = { currentVersion: brisel.slice(0, 7), latestVersion: next.slice(0, 7) }
      expect(await checkForServerUpdate()).toEqual({ updateAvailable: true, ...seen })
      expect(await maybeUpdateServer()).toMatchObject({ updated: true })
      expect(readVcsInfo('brisel_server')?.commit).toBe(next)
      expect(readVcsInfo('vekko_agent')?.commit).toBe(vekko)
      // With the repositories gone no remote answers, which must be reported as an error and not
      // as an update.
      rmSync(repositories, { recursive: true })
      expect(await checkForServerUpdate()).toMatchObject({ updateAvailable: false, error: true })
    } finally {
      rmSync(repositories, { recursive: true, force: true })
    }
  })
})
