/*
 * Writes far more than the log may keep, then checks on disk which output survived the rotations.
 */
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openServerLog } from './server-log'

const MEGABYTE = 1024 * 1024

test('a server that talks for weeks leaves its last words, and no more than two files of them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-log-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const path = join(folder, 'server.log')
  const log = openServerLog(path)
  // Each file takes 16 writes of 1 MiB before the next write rotates it: 0 to 15, 16 to 31, 32 to
  // 47, then 48, 49 and the closing words. Each rename replaces the older `.1`, which therefore
  // ends with 47.
  for (let at = 0; at < 50; at += 1) log.write(`${at}:`.padEnd(MEGABYTE))
  log.write('The end')
  log.end()
  await expect.poll(() => readFile(path, 'utf8')).toMatch(/The end$/)
  await expect.poll(() => readFile(`${path}.1`, 'utf8')).toMatch(/47: +$/)
  const sizes = await Promise.all([path, `${path}.1`].map(async (file) => (await stat(file)).size))
  expect(Math.max(...sizes)).toBeLessThan(17 * MEGABYTE)
})
