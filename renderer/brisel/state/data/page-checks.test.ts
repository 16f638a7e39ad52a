import { expect, test } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import { offerForChecks, runPageCheck } from './page-checks'

const error = { type: 'error', message: 'out', file: '', line: 0, url: '' } as const
let ids = 0

async function check(fields: JsonRecord = {}): Promise<readonly JsonRecord[]> {
  const sent: JsonRecord[] = []
  const submit = async (_: string, answer: JsonRecord) => void sent.push(answer)
  await runPageCheck({ check_id: `c${(ids += 1)}`, artifact_slug: 'page', ...fields }, submit)
  return sent
}

test('the page that is open answers, and only once', async () => {
  expect(await check()).toEqual([{ status: 'unavailable', errors: [], ms: 0 }])
  const leave = offerForChecks('page', async () => ({ status: 'failed', errors: [error] }))
  expect(await check({ check_id: 'same' })).toMatchObject([{ status: 'failed', errors: [error] }])
  expect(await check({ check_id: 'same' })).toEqual([])
  leave()
  expect(await check()).toMatchObject([{ status: 'unavailable' }])
})

test('a page that never ends, fails or is closed keeps nobody waiting', async () => {
  const endings = [
    offerForChecks('never', () => new Promise(() => {})),
    offerForChecks('broken', () => Promise.reject(new Error('no'))),
    offerForChecks('closed', () => new Promise(() => {})),
  ]
  const answers = [
    check({ artifact_slug: 'never', timeout_s: 1.05 }),
    check({ artifact_slug: 'broken' }),
    check({ artifact_slug: 'closed' }),
  ]
  endings[2]?.()
  for (const answer of answers) expect(await answer).toMatchObject([{ status: 'unavailable' }])
  for (const end of endings) end()
})
