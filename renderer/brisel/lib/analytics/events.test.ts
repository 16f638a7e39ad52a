import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ShellUpdateSnapshot, UpdateJournalEntry } from '../../../../shared/ipc-records'
import type { TurnStreamEvent } from '../turn/types'
import { ANALYTICS_EVENTS } from './event-names'
import type * as Analytics from './index'

interface Told {
  readonly event: string
  readonly properties: Readonly<Record<string, unknown>>
}
const told: Told[] = []
let isReachable = true
let analytics: typeof Analytics

const journal: UpdateJournalEntry = {
  id: '0f8fad5b-d9cb-469f-a165-70867728950e',
  at: '2026-01-02T03:04:05.000Z',
  channel: 'ui',
  phase: 'applied',
  trigger: 'boot',
  buildKind: 'prod',
}
const acknowledged: string[][] = []

beforeAll(async () => {
  vi.stubEnv('VITE_ANALYTICS_KEY', 'phc_production')
  vi.stubEnv('PROD', true)
  vi.stubGlobal('vekkotron', {
    getAccessToken: async () => null,
    getUIVersion: async () => ({ app: '2.1', buildKind: 'prod' }),
    drainUpdateJournal: async () => [journal],
    ackUpdateJournal: async (ids: string[]) => void acknowledged.push(ids),
  })
  vi.stubGlobal('fetch', async (url: string, request?: { body: string }) => {
    if (url.endsWith('/capture/')) told.push(JSON.parse(request?.body ?? ''))
    return new Response('{}', { status: isReachable ? 200 : 503 })
  })
  analytics = await import('./index')
})
beforeEach(() => {
  told.length = 0
  isReachable = true
})
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  vi.useRealTimers()
})

/** What the app told by these calls, without what every event carries. */
async function tell(run: (api: typeof Analytics) => unknown): Promise<readonly Told[]> {
  told.length = 0
  await run(analytics)
  await new Promise((resolve) => setTimeout(resolve, 5))
  const standard = ['build_kind', 'surface', 'app_version', 'device_id', '$lib']
  return told.map(({ event, properties }) => ({
    event,
    properties: Object.fromEntries(
      Object.entries(properties).filter(([name]) => !standard.includes(name)),
    ),
  }))
}

test('names are those of the table', () => {
  expect(Object.keys(ANALYTICS_EVENTS)).toHaveLength(51)
  expect(ANALYTICS_EVENTS.TOKEN_CAP_HIT).toBe('token_cap_hit')
})

const SHARE = { artifact_id: 'a', artifact_type: 'unknown', entry: 'other', report_id: '' }

test.each<[string, (api: typeof Analytics) => unknown, object | null]>([
  [
    'artifact_published',
    (api) => api.trackArtifactPublished('a'),
    { artifact_id: 'a', visibility: 'public' },
  ],
  [
    'artifact_access_changed',
    (api) => api.trackArtifactAccessChanged({ artifactId: 'a', after: { shared: true } }),
    {
      ...SHARE,
      was_shared: null,
      is_shared: true,
      was_audience: 'unknown',
      audience: 'unknown',
      org_wide: null,
      team_count: null,
      people_count: null,
      notified: false,
    },
  ],
  [
    'chat_turn_failed',
    (api) => api.trackChatTurnFailed('tmp-1', { code: 'busy' }),
    { code: 'busy' },
  ],
  ['addon_queued', (api) => api.trackAddonQueued('odd'), { reason: 'unknown' }],
  [
    'addon_added',
    (api) => api.trackAddonAdded('somebody', 'queue'),
    { decided_by: 'tavik', via: 'queue' },
  ],
  [
    'comparison_verdict_recorded',
    (api) =>
      api.trackComparisonVerdictRecorded('c', {
        turnIndex: 0,
        winner: 'tie',
        models: { a: 'x', b: 'y' },
        cost: { cheaper_side: 'a' },
      }),
    { comparison_id: 'c', turn_index: 0, winner: 'tie', changed: false, cheaper_side: 'a' },
  ],
  [
    'upgrade_clicked',
    (api) => api.trackUpgradeClicked('usage_bar', 'pro'),
    { placement: 'usage_bar', start_surface: 'brisel_usage_bar', tier: 'pro' },
  ],
  ['code_task_started', (api) => api.trackCodeTaskStarted({ model: 'm' }), null],
])('%s', async (event, run, properties) => {
  const events = await tell(run)
  expect(events).toEqual(properties ? [{ event, properties }] : [])
})

describe('a new task', () => {
  const message = async (text = 'hi') => {
    const [event] = await tell((api) => api.trackNewTaskMessageSent({ text }))
    return event?.properties
  }

  test.each([
    ['see www.a', true],
    ['see www a', false],
    ['HTTPS://a', true],
  ])('%s', async (text, has_link) => {
    expect(await message(text)).toMatchObject({ has_link, chars: text.length })
  })

  test('tells by which way it began, once', async () => {
    analytics.noteEntryAttribution('console', 'e1', 'top')
    expect(await analytics.withStartVia('checklist', () => 'task')).toBe('task')
    expect(await message()).toMatchObject({ via: 'checklist', entry_placement: 'top' })
    expect(await message()).toMatchObject({ via: 'console_link' })
    await analytics.withStartVia('app', () => null)
    expect(await message()).toMatchObject({ via: 'console_link' })
    expect(await tell((api) => api.trackAgentSessionStarted())).toMatchObject([
      { properties: { entry_source: 'console', example_id: 'e1' } },
    ])
    expect(await message()).toMatchObject({ via: 'composer' })
  })

  test('forgets in time where somebody came from', async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    analytics.noteEntryAttribution('console')
    vi.setSystemTime(Date.now() + 31 * 60_000)
    expect(await tell((api) => api.trackAgentSessionStarted())).toEqual([
      { event: 'agent_session_started', properties: {} },
    ])
  })
})

test('the first question is told until it arrives, and then no more', async () => {
  isReachable = false
  expect(await tell((api) => api.trackFirstQuery())).toHaveLength(1)
  isReachable = true
  const twice = (api: typeof Analytics) =>
    Promise.all([api.trackFirstQuery(), api.trackFirstQuery()])
  expect(await tell(twice)).toHaveLength(1)
  expect(await tell(twice)).toHaveLength(0)
})

test('each milestone of an update is told once in a session', async () => {
  const snapshot: ShellUpdateSnapshot = {
    phase: 'downloading',
    mode: 'auto',
    channel: 'prod',
    currentVersion: '1',
    targetVersion: '2',
  }
  const phases = async (...snapshots: readonly Partial<ShellUpdateSnapshot>[]) =>
    (
      await tell((api) => {
        for (const change of snapshots) api.trackShellUpdatePhase({ ...snapshot, ...change })
      })
    ).map(({ properties }) => properties['phase'])
  const ready = { phase: 'ready-to-install' } as const
  expect(await phases({}, { phase: 'available' }, ready)).toEqual(['available', ready.phase])
  expect(await phases({}, ready)).toEqual([])
  const lastInstall = { applied: false, version: '1', expected: '2', source: 'user' } as const
  const failed = { phase: 'failed', errorCode: 'install-not-applied', lastInstall } as const
  expect(await phases(failed, failed)).toEqual(['relaunched'])
})

test('the journal of updates is kept until it has been told', async () => {
  const events = await tell((api) => api.reportUpdateJournal())
  expect(events).toMatchObject([{ properties: { journal_id: journal.id, repair: false } }])
  expect(acknowledged).toEqual([[journal.id]])
  expect(await tell((api) => api.reportUpdateJournal())).toEqual([])
})

test('a live turn tells what it made and why it failed, a turn seen before does not', async () => {
  const { trackTurnEvent } = await import('../turn/turn-analytics')
  const { applyTurnEvent, createTurnActivity } = await import('../turn/turn-activity')
  const artifact = { id: '0F8FAD5B-D9CB-469F-A165-70867728950E', slug: 's', type: 'website' }
  const made: TurnStreamEvent = { type: 'response.artifact_created', artifact }
  const live = async (...events: readonly TurnStreamEvent[]) => {
    let activity = createTurnActivity()
    return tell(() => {
      for (const event of events) {
        const next = applyTurnEvent(activity, event)
        trackTurnEvent(activity, next, event)
        activity = next
      }
    })
  }
  const capped: TurnStreamEvent = { type: 'response.failed', code: 'model_not_in_tier' }
  expect(await live(made, made, capped, { type: 'response.failed', code: 'busy' })).toEqual([
    {
      event: 'artifact_built',
      properties: { artifact_type: 'website', artifact_id: '0f8fad5bd9cb469fa16570867728950e' },
    },
    { event: 'token_cap_hit', properties: { reason: 'model_not_in_tier' } },
  ])
  expect(await live({ ...made, at_ms: performance.timeOrigin - 1 })).toEqual([])
})
