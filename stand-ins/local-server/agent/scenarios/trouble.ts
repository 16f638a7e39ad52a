import { failed } from '../agent'
import type { Scenario } from './director'

const HOUR_MS = 3_600_000
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()

const late: Scenario = {
  name: 'failure',
  shows: 'fails after it has done half of the work',
  async play({ think, work, say }) {
    await think('First the orders, then the invoices.')
    await work('Read orders', { path: 'orders/' }, '47 orders', { ms: 1500 })
    await say('There are **47 orders** from last week. 44 of them are paid, and')
    return failed('internal_error', 'The agent stopped unexpectedly while it read the invoices.', {
      request_id: 'req_7f31c2',
    })
  },
}

const tool: Scenario = {
  name: 'mishap',
  shows: 'has a tool fail and finds another way',
  async play({ think, work, say }) {
    await work('Open page', { url: 'https://weather.example' }, 'Timed out after 20 s', {
      ms: 2500,
      ok: false,
    })
    await think('That page does not answer. The national service has the same figures.')
    await work('Open page', { url: 'https://met.example/harbour' }, 'Saturday: dry, 19 °C')
    await say(
      'Saturday stays **dry at 19 °C**, good weather for the market.\n\nThe first source did not answer, so this comes from the national service.',
    )
  },
}

const dropped: Scenario = {
  name: 'dropped',
  shows: 'loses the connection in the middle; the answer goes on and comes back',
  async play({ work, say, pause, stage }) {
    await work('Read file', { path: 'notes.md' }, '120 lines')
    await say('Your notes fall into three groups. The first is about the **oven**: it needs a new')
    stage.dropConnections()
    await pause(2500)
    await say(
      ' seal before winter.\n\nThe second is about suppliers, the third about the summer market. The connection was lost on the way, and nothing of this answer with it.',
    )
  },
}

const cap: Scenario = {
  name: 'limit',
  shows: 'stops because the plan’s allowance is used up',
  async play({ think, say }) {
    await think('A long list. I will go through it month by month.')
    await say('January and February are done. March has')
    return failed('window_allowance_exhausted', 'The 5-hour allowance of this plan is used up.', {
      window: '5h',
      reset_at: inHours(2),
      required_tier: 'plus',
    })
  },
}

const steps: Scenario = {
  name: 'steps',
  shows: 'ends early because it reached the most steps that a task may take',
  async play({ work, say }) {
    for (const month of ['January', 'February', 'March']) {
      await work('Read month', { path: `sales/${month}.csv` }, '31 rows', { ms: 500 })
    }
    await say(
      'I got as far as **March**. Say “go on”, and I continue with April.\n\n- January: 14,200\n- February: 13,900\n- March: 15,800',
    )
    return { kind: 'incomplete', reason: 'round_cap' }
  },
}

const busy: Scenario = {
  name: 'busy',
  shows: 'is told by the provider to come back in a moment',
  async play({ pause, stage }) {
    stage.emit({
      type: 'response.in_progress',
      thought_role: 'thought.progress',
      phase: 'rate_limited',
      message: 'Rate limited — waiting',
    })
    await pause(2500)
    return failed('rate_limited', 'The provider takes no more requests for the moment.', {
      retry_after: 20,
      retry_at: new Date(Date.now() + 20_000).toISOString(),
    })
  },
}

const key: Scenario = {
  name: 'key',
  shows: 'finds that the provider’s key is no longer valid',
  async play({ pause }) {
    await pause(800)
    return failed('provider_auth', 'The provider refused the key.', {
      provider_label: 'Anthropic',
      reconnectable: false,
    })
  },
}

const setup: Scenario = {
  name: 'setup',
  shows: 'finds that no provider is set up',
  async play({ pause }) {
    await pause(500)
    return failed('config_required', 'Configure VEKKO_PLANNING_PROVIDER to start.')
  },
}

export const trouble = [late, tool, dropped, cap, steps, busy, key, setup]
