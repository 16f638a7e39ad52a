/*
 * Runs the downloads code against a real headless browser and a local server that sends files
 * piece by piece. The browser is driven over its pipe, a page in it is pointed at a file's path,
 * and the test acts on the download as it is announced. The tests share one browser, one page and
 * one temporary folder, which go away at the end.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { createDownloads } from './downloads'
import type { Downloads } from './downloads'
import { findBrowser } from './browser/find-browser.mjs'
import { connect } from './browser/pipe'
import type { Session } from './browser/pipe'
import type { Download, View } from './types'

const folder = mkdtempSync(join(tmpdir(), 'brisel-downloads-'))
const folders = { staging: join(folder, 'staging'), downloads: join(folder, 'Downloads') }
const chunks = 40
const chunkBytes = 100_000
/** A busy machine takes long to load what pauses a download; meanwhile this one must not end. */
const slowChunks = 300
/**
 * Set by the pausing test once it has seen the download stand still; the slow file then sends all
 * that is left in one write.
 */
let mayEnd = false

/** Sends a file in pieces, so that a test can act while it is under way. */
const server = createServer((request, response) => {
  if (!request.url?.startsWith('/file')) return response.end('<title>page</title>')
  const isSlow = request.url === '/file-slow'
  const name = request.url === '/file-long' ? '日'.repeat(90) : 'report'
  const all = isSlow ? slowChunks : chunks
  response.writeHead(200, {
    'content-type': 'application/octet-stream',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}.bin`,
    'content-length': all * chunkBytes,
  })
  let sent = 0
  const timer = setInterval(
    () => {
      const pieces = isSlow && mayEnd ? all - sent : 1
      response.write(Buffer.alloc(pieces * chunkBytes, 7))
      sent += pieces
      // The broken file promises 4,000,000 bytes but is cut off after 300,000, so the browser
      // can't take it for complete.
      if (sent === (request.url === '/file-broken' ? 3 : all)) {
        clearInterval(timer)
        if (request.url === '/file-broken') response.destroy()
        else response.end()
      }
    },
    isSlow ? 100 : 10,
  )
  // A cancelled download closes the response early, and the timer would otherwise go on writing.
  response.on('close', () => clearInterval(timer))
})

describe('downloads of a real browser', () => {
  let page: Session
  let downloads: Downloads
  let quit = async () => {}

  beforeAll(async () => {
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    // The pipe flag makes the browser read commands from descriptor 3 and write to 4, hence the
    // five stdio entries below. The extension flag lets the pauser load its extension.
    const flags = ['--remote-debugging-pipe', '--enable-unsafe-extension-debugging', '--headless']
    // Chromium refuses to start as root with its sandbox on. Windows has no getuid.
    if (process.getuid?.() === 0) flags.push('--no-sandbox')
    const child = spawn(
      findBrowser(),
      [...flags, `--user-data-dir=${folder}/profile`, 'about:blank'],
      {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      },
    )
    const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable)
    quit = async () => {
      connection.root.tell('Browser.close')
      await once(child, 'exit')
    }
    const { targetInfos } = await connection.root.send('Target.getTargets')
    page = await connection.attach(targetInfos.find(({ type }) => type === 'page')?.targetId ?? '')
    const view = { id: 'page' } as View
    // Every frame leads to the same view and partition, so the listener for persist:app hears each
    // download.
    const views = { viewOfFrame: () => view, partitionOf: () => 'persist:app' }
    downloads = await createDownloads(connection, views, folders)
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
    // Listens before navigating, so that the load event can't be missed.
    const loaded = new Promise((resolve) => page.on('Page.loadEventFired', resolve))
    await page.send('Page.enable')
    await page.send('Page.navigate', { url })
    await loaded
  })
  afterAll(async () => {
    // The browser must have ended before its profile is deleted with the folder.
    await quit()
    server.closeAllConnections()
    server.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })

  /** Starts a download; what `act` does happens as the browser announces it. */
  const download = (path: string, act: (download: Download) => void) =>
    new Promise<string>((resolve) => {
      // Taken off at once, so that the next download reaches only its own listener.
      const off = downloads.onDownload('persist:app', (begun) => {
        off()
        begun.onDone(resolve)
        act(begun)
      })
      void page.send('Runtime.evaluate', { expression: `location.href = '${path}'` })
    })

  it('lands a file where it was sent, and else under a free name', async () => {
    const target = join(folder, 'chosen', 'my report.bin')
    const seen: (number | null)[] = []
    const done = await download('/file', (begun) => {
      expect(begun).toMatchObject({ suggestedName: 'report.bin', view: { id: 'page' } })
      begun.onProgress(({ total }) => seen.push(total))
      begun.saveTo(target)
    })
    expect(done).toBe('completed')
    expect(readFileSync(target)).toHaveLength(chunks * chunkBytes)
    expect(seen.at(-1)).toBe(chunks * chunkBytes)
    // Without a chosen place these two land in Downloads, the second as "report (1).bin" because
    // the first has the name.
    await download('/file', () => {})
    await download('/file', () => {})
    expect(await download('/file-long', () => {})).toBe('completed')
    // The server offers 90 characters of three bytes each; 78 of them and the ending make 238
    // bytes.
    const short = `${'日'.repeat(78)}.bin`
    const saved = readdirSync(folders.downloads).toSorted()
    expect(saved).toEqual(['report (1).bin', 'report.bin', short])
  })

  it('waits while paused, from the first moment on', async () => {
    let received = 0
    let begun: Download | null = null
    const done = download('/file-slow', (each) => {
      begun = each
      each.pause()
      each.onProgress((state) => (received = state.received))
    })
    await expect.poll(() => begun).not.toBeNull()
    // An unpaused file grows by a piece every 100 ms, so an equal count after 500 ms means that it
    // stands still.
    await expect
      .poll(async () => {
        const before = received
        await new Promise((resolve) => setTimeout(resolve, 500))
        return received === before
      })
      .toBe(true)
    expect(received).toBeLessThan(slowChunks * chunkBytes)
    mayEnd = true
    ;(begun as Download | null)?.resume()
    expect(await done).toBe('completed')
  })

  it('tells a cancelled download from a broken one, and leaves nothing of either', async () => {
    expect(await download('/file', (begun) => begun.cancel())).toBe('cancelled')
    expect(await download('/file-broken', () => {})).toBe('failed')
    // The pauser keeps its extension in the staging folder, and that one stays.
    const unfinished = () => readdirSync(folders.staging).filter((name) => name !== 'extension')
    await expect.poll(unfinished).toEqual([])
  })
})
