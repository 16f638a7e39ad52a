import { failed } from '../../agent/agent'
import { layOut, MONTHS, read } from './bakery'
import type { Scenario } from './director'

const HOUR_MS = 3_600_000
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()

const late: Scenario = {
  name: 'failure',
  shows: 'fails after it has done half of the work',
  async play(director, task) {
    await director.think('First the orders, then the invoices.')
    await read(director, task, 'orders.csv', { ms: 1500 })
    await director.say('There are **47 orders**. 44 of them are paid, and')
    return failed('internal_error', 'The agent stopped unexpectedly while it read the invoices.', {
      request_id: 'req_7f31c2',
    })
  },
}

const tool: Scenario = {
  name: 'mishap',
  shows: 'has a tool fail and finds another way',
  async play(director, task) {
    const { think, work, say } = director
    await work('Read file', { path: 'bakery/budget.xls' }, 'There is no such file.', {
      ms: 1500,
      ok: false,
    })
    await think('No spreadsheet of that name. The same figures may be there as plain text.')
    await read(director, task, 'budget.csv')
    await say(
      'The bakery sells most in **June**: 20,300, after 19,700 in May.\n\nThere was no `budget.xls`, so this comes from `budget.csv`.',
    )
  },
}

const dropped: Scenario = {
  name: 'dropped',
  shows: 'loses the connection in the middle; the answer goes on and comes back',
  async play(director, task) {
    const { say, pause, stage } = director
    await read(director, task, 'notes.md')
    await say(
      'The bakery’s notes fall into three groups. The first is about the **oven**: it needs a new',
    )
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
  async play(director, task) {
    await director.think('I will go through it month by month.')
    await read(director, task, 'budget.csv')
    await director.say('January left **2,800** over, February **2,650**. March')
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
  async play({ work, say }, task) {
    const path = await layOut(task, 'budget.csv')
    const done = MONTHS.slice(0, 3)
    for (const [month, sales] of done) {
      await work('Look up sales', { query: month, in: path }, sales.toLocaleString('en'), {
        ms: 500,
      })
    }
    const list = done.map(([month, sales]) => `- ${month}: ${sales.toLocaleString('en')}`)
    await say(`I got as far as **March**; April to June are missing.\n\n${list.join('\n')}`)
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
