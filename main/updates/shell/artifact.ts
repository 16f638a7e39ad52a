/*
 * Fetches a release's installer into the 'pending' folder of the cache and answers its path, once
 * its SHA-512 matches the one the release names. A cached file is hashed again on each call, and a
 * match ends the work without a request. Otherwise the folder is emptied and the bytes are hashed
 * while they stream into a '.part' draft, which gets its final name after the digest has matched.
 * A failed or stopped download removes the draft.
 */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ShellUpdateSnapshot } from '../../../shared/ipc-records'
import { httpsOpen } from '../../system/http-get'
import type { FeedRelease } from './feed'
import { updaterError } from './update-settings'

export type DownloadProgress = NonNullable<ShellUpdateSnapshot['progress']>

const INACTIVITY_MS = 60_000
const TELL_EVERY_MS = 250

/**
 * The installer of this release, from the cache where it is sound, else fetched. Only a download tells
 * of progress. `stop` ends it.
 */
export async function fetchArtifact(
  release: FeedRelease,
  cache: string,
  stop: AbortController,
  onProgress: (progress: DownloadProgress) => void,
): Promise<string> {
  const folder = join(cache, 'pending')
  const file = join(folder, release.fileName)
  // A file that is absent or unreadable gives null, which equals no digest, so it leads to a
  // download just as a damaged one does.
  if ((await digestOf(file)) === release.sha512) return file
  await mkdir(folder, { recursive: true })
  // Nobody installs the older ones any more.
  for (const name of await readdir(folder))
    await rm(join(folder, name), { recursive: true, force: true })
  const draft = `${file}.part`
  try {
    const digest = await download(release.url, draft, stop, onProgress)
    if (digest !== release.sha512) {
      throw updaterError('ERR_CHECKSUM_MISMATCH', 'sha512 checksum mismatch')
    }
    await rename(draft, file)
    return file
  } catch (error) {
    await rm(draft, { force: true })
    // After a stop the stream's own error is a mere consequence, so the caller gets the reason
    // given to the abort.
    throw stop.signal.aborted ? stop.signal.reason : error
  }
}

async function digestOf(file: string): Promise<string | null> {
  const hash = createHash('sha512')
  try {
    await pipeline(createReadStream(file), hash)
    return hash.digest('base64')
  } catch {
    return null
  }
}

/** Answers the digest of what came. */
async function download(
  url: string,
  file: string,
  stop: AbortController,
  onProgress: (progress: DownloadProgress) => void,
): Promise<string> {
  const response = await httpsOpen(url, INACTIVITY_MS, stop)
  if (response.statusCode !== 200) {
    response.destroy()
    throw new Error(`The shell's installer answered ${response.statusCode}`)
  }
  const hash = createHash('sha512')
  const total = Number(response.headers['content-length'] ?? 0)
  const startedAt = Date.now()
  let transferred = 0
  // Zero lets the first chunk be told at once; later ones wait for the interval.
  let toldAt = 0
  const tell = () => {
    toldAt = Date.now()
    // Without a content-length the total is 0, and the percentage stays 0 instead of becoming
    // infinite.
    const percent = total > 0 ? (transferred / total) * 100 : 0
    const seconds = Math.max(toldAt - startedAt, 1) / 1000
    onProgress({ transferred, total, percent, bytesPerSecond: transferred / seconds })
  }
  const counter = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      hash.update(chunk)
      transferred += chunk.length
      if (Date.now() - toldAt >= TELL_EVERY_MS) tell()
      done(null, chunk)
    },
  })
  await pipeline(response, counter, createWriteStream(file), { signal: stop.signal })
  // The interval may have swallowed the last chunks, so the final count is told once more.
  tell()
  return hash.digest('base64')
}
