/*
 * Runs the hosted deployment on a free port, schedules a prompt over its API as a signed-in
 * person, moves the clock past the due time and waits until the run is reported as done. No page
 * is open meanwhile, so the run has to come from the server itself.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { serve } from '../../node/http/serve'
import { openAccounts } from './accounts'
import { openPublications } from './publications/store'
import { openTokens } from './tokens'
import { openTrial } from './trial'
import { webDeployment } from './web-deployment'

test('what is scheduled on the hosted page runs by itself', async () => {
  const data = await mkdtemp(join(tmpdir(), 'brisel-web-'))
  onTestFinished(() => rm(data, { recursive: true, force: true, maxRetries: 5 }))
  // Just these two are faked: setTimeout stays real. It has to happen before the first request,
  // which starts the person's local server and its clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const accounts = await openAccounts(null)
  const publications = await openPublications(null, accounts)
  const [tokens, trial] = [openTokens(), openTrial()]
  const server = serve(webDeployment({ accounts, tokens, publications, trial, page: data, data }))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => server.close().closeAllConnections())

  const mira = accounts.get('mira')
  // The token must name the active organisation, or admit answers 409.
  const home =
    mira && accounts.organizationsOf(mira).find(({ id }) => id === mira.activeOrganization)
  if (!home) throw new Error('Nobody can sign in.')
  const headers = { Authorization: `Bearer ${tokens.issue(mira, home, 300)}` }
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/v1/schedules`
  const body = JSON.stringify({
    prompt: '/scenario hello',
    cadence: 'once',
    next_run_at: new Date(Date.now() + 60_000).toISOString(),
  })
  expect((await fetch(address, { method: 'POST', headers, body })).status).toBe(200)
  // The prompt is due after 60 seconds, so 65 leave five to spare.
  vi.advanceTimersByTime(65_000)
  const now = async () => (await fetch(address, { headers })).json()
  // The run finishes in its own time after the clock has moved, hence the polling.
  await expect.poll(now).toMatchObject({ schedules: [{ state: 'done', runCount: 1 }] })
})
