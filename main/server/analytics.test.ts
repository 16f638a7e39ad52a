import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { briselEnvPath, ensureAccountDataRoot } from '../home/brisel-home'
import { sendEvent } from './analytics'
import { writeUsageEventsPref } from './analytics-env'

test('who has switched usage events off sends none', async () => {
  const home = mkdtempSync(join(tmpdir(), 'brisel-events-'))
  const told: unknown[] = []
  const collector = createServer(({ url = '' }, response) => {
    told.push(new URL(url, 'http://collector').searchParams.get('action'))
    response.end()
  })
  await new Promise<void>((resolve) => collector.listen(0, '127.0.0.1', resolve))
  vi.stubEnv('BRISEL_DEV_HOME', home)
  vi.stubEnv(
    'BRISEL_INSTALL_EVENTS_URL',
    `http://127.0.0.1:${(collector.address() as AddressInfo).port}`,
  )
  onTestFinished(() => {
    vi.unstubAllEnvs()
    collector.close()
    rmSync(home, { recursive: true })
  })
  ensureAccountDataRoot()
  await writeUsageEventsPref(briselEnvPath(), false)
  sendEvent('while off')
  await writeUsageEventsPref(briselEnvPath(), true)
  sendEvent('while on')
  await vi.waitFor(() => expect(told).toEqual(['while on']))
})
