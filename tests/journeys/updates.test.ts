// Newer pages and servers, as somebody meets them who works on while they come.
import { generateKeyPairSync } from 'node:crypto'
import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { packRelease } from '../../main/updates/page/pack-release'
import { releaseHost } from '../../stand-ins/release-host'
import { publishServer, type ServerRelease } from '../../stand-ins/uv/testing/publish-server'
import { journey, type JourneyApp } from './tools/app'
import { temporaryFolder } from './tools/hosted'

const dist = join(import.meta.dirname, '../../dist')
const SOUND = '2.26.12.5.1'
const BROKEN = '2.26.12.6.1'
const NEW_SERVER = '0.26.12.5.1'
const BAD_SERVER = '0.26.12.6.1'
/** A page comes over a slow line. */
const PAGE_TAKES_MS = 1500

/** A release host and a package index, with a key that only this test knows. */
async function openReleases() {
  // The host serves the folder's public part, and publishPage and publishServers write into it, so
  // a new release can be found while the host is running.
  const folder = await temporaryFolder()
  // The private half goes to packRelease with each page, the public half to the app through its
  // environment.
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  const host = releaseHost(join(folder, 'public'))
  // The host's own listener is taken off and called from a new one, which can hold an answer back
  // without changing it.
  const [answer] = host.listeners('request')
  host.removeAllListeners('request').on('request', (request, response) => {
    // Addresses with the ending of an archive wait 1500 ms, while others, such as /latest.json,
    // are answered without a delay.
    const isPage = /\.(?:tar|tgz|zip|gz)/.test(request.url ?? '')
    setTimeout(() => answer?.(request, response), isPage ? PAGE_TAKES_MS : 0)
  })
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
  return {
    env: {
      OTA_UI: 'on',
      BRISEL_OTA_MANIFEST_URL: `${url}/latest.json`,
      BRISEL_OTA_TEST_PUBLIC_KEY: publicKey
        .export({ type: 'spki', format: 'der' })
        .toString('base64'),
      BRISEL_PACKAGE_INDEX: url,
      BRISEL_SERVER_PACKAGE: '',
      BRISEL_SERVER_DISABLE_AUTOUPDATE: '',
      BRISEL_TRIAL_INSTALL_SPEED: '100',
    },
    publishPage(version: string, isSound: boolean) {
      const page = join(folder, version)
      cpSync(join(dist, 'renderer'), page, { recursive: true })
      const index = join(page, 'index.html')
      // Writes the version into the page itself, where shownRelease reads it:
      // data-release="2.26.12.5.1" comes back as 2.26.12.5.1.
      const html = readFileSync(index, 'utf8').replace('<html', `<html data-release="${version}"`)
      // A broken page loses its scripts, also those that run over several lines. It still loads
      // and names its version, but nothing in it starts.
      writeFileSync(index, isSound ? html : html.replaceAll(/<script.*?<\/script>/gs, ''))
      packRelease(page, join(folder, 'public'), url, { version }, privateKey)
    },
    publishServers: (...servers: readonly ServerRelease[]) =>
      publishServer(join(folder, 'public'), url, servers, join(dist, 'node/brisel-server.js')),
    goOffline() {
      // Connections that are kept open would go on being served after close, so they are ended as
      // well.
      host.closeAllConnections()
      host.close()
    },
  }
}

/** A page that is being replaced may not answer at all. */
const shownRelease = (app: JourneyApp) =>
  Promise.race([
    app.evaluate<string>(`document.documentElement.dataset.release`).catch(() => null),
    wait(2000, null),
  ])

/**
 * The port is looked up in the page at each call, because a server that was started anew may
 * listen on another. The backslashes leave that part of the text for the page to fill in.
 */
const runningServer = (app: JourneyApp) =>
  app.evaluate<string>(`fetch(\`http://127.0.0.1:\${vekkotron.serverPort}/api/v1/health/\`)
    .then((answer) => answer.json()).then((health) => health.server_version)`)

async function checkForUpdates(app: JourneyApp): Promise<void> {
  await app.click('Settings')
  await app.click('Updates')
  await app.click('Check for updates')
}

// Goes through a sound page and server, a page that cannot start and a server that cannot be used,
// all in one run of the app. A second run then has to manage with what the first one left in the
// home folder.
test('a newer page and server come when people want them, and a broken page goes by itself', async () => {
  const releases = await openReleases()
  releases.publishPage(SOUND, true)
  releases.publishServers({ version: NEW_SERVER })
  // Both runs get this folder, so the second begins with the page and server that the first
  // installed.
  const home = await temporaryFolder()
  const env = { ...releases.env, BRISEL_AGENT_SPEED: '0.05' }

  await journey('updates', { home, isSetUp: true, env }, async (app) => {
    await app.type('/scenario research')
    await app.press('Enter')
    // The restart must meet a task at work, or the question about stopping it would not come.
    await app.see('Working for')
    await app.type('Half a thought')
    await checkForUpdates(app)
    await app.see(`Server → ${NEW_SERVER}`)
    await app.click('Restart now')
    await app.see('Stop 1 running task and restart?')
    await app.click('Restart anyway')
    // shownRelease gives null while the page is being replaced, and the poll simply asks again.
    await expect.poll(() => shownRelease(app)).toBe(SOUND)
    await app.see('/scenario research')
    await app.see('Half a thought')
    expect(await runningServer(app)).toBe(NEW_SERVER)

    releases.publishPage(BROKEN, false)
    await checkForUpdates(app)
    await app.see(`UI → ${BROKEN}`)
    await app.click('Restart now')
    await app.see(`Updating to ${BROKEN}`)
    // The broken page must have been seen first. Without this step the next poll could be content
    // with the sound page from before the restart.
    await expect.poll(() => shownRelease(app)).toBe(BROKEN)
    await app.see('the previous one comes back by itself')
    await expect.poll(() => shownRelease(app)).toBe(SOUND)
    await app.see('Half a thought')
    // The broken page is still the one published last, and yet it must not be offered a second
    // time.
    await checkForUpdates(app)
    await app.see('up to date')

    // The settings close for the restart, and the failure is told all the same.
    releases.publishServers({ version: NEW_SERVER }, { version: BAD_SERVER, flaw: 'unauthorized' })
    await checkForUpdates(app)
    await app.see(`Server → ${BAD_SERVER}`)
    await app.click('Restart now')
    await app.see(`Update failed (${BAD_SERVER})`)
    // A failed update leaves the server that worked before running and answering.
    expect(await runningServer(app)).toBe(NEW_SERVER)
  })

  // Between the two runs, so that the second start cannot fetch anything from the host.
  releases.goOffline()
  await journey('updates without a network', { home, env }, async (app) => {
    await expect.poll(() => shownRelease(app)).toBe(SOUND)
    expect(await runningServer(app)).toBe(NEW_SERVER)
    await checkForUpdates(app)
    await app.see('you appear to be offline')
  })
})
