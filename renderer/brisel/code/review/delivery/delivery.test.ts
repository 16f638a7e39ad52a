/*
 * Follows a pull request from its first failing check to the archived task, and checks the words
 * that people and the agent get about it. Sessions and plans are built by the real readers from a
 * few fields, so the values those readers fill in take part in the results. The pure functions are
 * asked directly. The runner works through `trial`, which gives it a mocked server and one task
 * that a test can replace while a call is still under way.
 */
import { expect, test, vi } from 'vitest'
import { readDeliveryPlan, readPullRequest } from '../../../api/coding/records/review'
import {
  readDeliveryRecord,
  readSession,
  type CodingSession,
} from '../../../api/coding/records/session'
import { chosenAfter } from './drafts'
import { deliveryItemLabel } from './labels'
import { isAutomated, nextDeliveryAction } from './next-action'
import { fixFailingCheckPrompt } from './prompts'
import { DeliveryRunner } from './runner'

const URL = 'https://github.example/pull/1'
/**
 * With each step allowed, a row of the table below turns on the state of the pull request and the
 * issues, not on a missing permission.
 */
const ALL_ON = {
  fix_failing_checks: true,
  mark_ready_when_passing: true,
  merge_when_approved: true,
  complete_source_after_merge: true,
  archive_after_merge: true,
  max_fix_attempts: 2,
}
/**
 * Its `url` is what `posted` writes into `target_url`: a delivery is matched to its issue by that
 * address, together with action and status.
 */
const ISSUE = { provider: 'github', kind: 'issue', url: 'https://github.example/issues/7' }

/**
 * `fields` is spread last, so a case can replace a default, also with null or an empty list.
 */
const taskWith = (fields: object = {}): CodingSession =>
  readSession({
    id: 'one',
    status: 'completed',
    project_id: 'p',
    workspace_kind: 'git_worktree',
    delivery_policy: ALL_ON,
    source_contexts: [ISSUE],
    ...fields,
  })

/**
 * `updated_at` is '1' unless a status brings its own. It becomes the version in the keys, as in
 * `ready:${URL}:1`.
 */
const published = (status: object) => ({
  status: 'published',
  external_url: URL,
  pull_request_status: { updated_at: '1', ...status },
})
const planOf = (...items: readonly object[]) => readDeliveryPlan({ items })

const FAILING = { id: 'test', name: 'Tests', state: 'failing' }
const MERGED = published({ state: 'merged' })
const posted = (action: string) => ({ target_url: ISSUE.url, status: 'published', action })

// Keys show the kind of step and its target at once. In the first row `ci_state` would allow
// `ready`, but the failing check is asked about first, and its id `test` ends the key. One merged
// item is not enough for `complete` or `archive`: an open pull request or a repository that is
// merely `ready` holds both back, while `no_changes` does not.
test.each<readonly [string, object, readonly object[], string | undefined]>([
  [
    'a failing check before a draft that passes',
    {},
    [published({ state: 'draft', ci_state: 'passing', checks: [FAILING] })],
    `fix:${URL}:1:test`,
  ],
  [
    'a draft whose checks pass',
    {},
    [published({ state: 'draft', ci_state: 'passing' })],
    `ready:${URL}:1`,
  ],
  [
    'an approved pull request',
    {},
    [published({ state: 'open', ci_state: 'passing', review_state: 'approved' })],
    `merge:${URL}:1`,
  ],
  [
    'one that nobody has approved',
    {},
    [published({ state: 'open', ci_state: 'passing', review_state: 'pending' })],
    undefined,
  ],
  [
    'a merge while another waits',
    {},
    [MERGED, published({ state: 'open', review_state: 'changes_requested' })],
    undefined,
  ],
  ['a merge while a repository is not delivered', {}, [MERGED, { status: 'ready' }], undefined],
  [
    'an issue that has heard of no result',
    { deliveries: [posted('progress')] },
    [MERGED],
    undefined,
  ],
  [
    'an issue that has heard of it',
    { deliveries: [posted('result')] },
    [MERGED, { status: 'no_changes' }],
    `complete:github:${ISSUE.url}`,
  ],
  [
    'a completed issue',
    { deliveries: [posted('result'), posted('complete_source')] },
    [MERGED],
    'archive:one',
  ],
  ['a task without issues', { source_contexts: [] }, [MERGED], 'archive:one'],
  ['a task that has delivered nothing', {}, [{ status: 'no_changes' }], undefined],
])('what comes next: %s', (_, fields, items, key) => {
  // No step is null, which `?.key` turns into the `undefined` of the table.
  expect(nextDeliveryAction(taskWith(fields), planOf(...items))?.key).toBe(key)
})

test('nothing is done for tasks that work, are put away, or were left to nobody', () => {
  expect(isAutomated(taskWith())).toBe(true)
  // This turns `max_fix_attempts` into false as well, so the last case sets it back to 2: a limit
  // on attempts is no permission by itself.
  const off = Object.fromEntries(Object.keys(ALL_ON).map((name) => [name, false]))
  for (const fields of [
    { status: 'running' },
    { archived: true },
    { project_id: null },
    { workspace_kind: 'direct_folder' },
    { delivery_policy: { ...off, max_fix_attempts: 2 } },
  ]) {
    // Each case breaks one condition and keeps the others, since `taskWith()` alone was found to
    // be automated above.
    expect(isAutomated(taskWith(fields))).toBe(false)
  }
})

/** A server with one pull request, and the tasks as the page knows them. */
function trial(status: object) {
  // The runner reads this variable through `all` whenever it asks for the tasks, so `change` takes
  // effect even in the middle of a pass.
  let task = taskWith()
  // The plan is the same at each call, with the same `updated_at`. Only what the runner remembers
  // can keep it from repeating a step.
  const server = {
    deliveryPlan: vi.fn(async () => planOf(published(status))),
    claimDeliveryAutomation: vi.fn(async () => ({ claimed: true, attempts: 1, limit: 2 })),
    turn: vi.fn(async () => task),
    pullRequestAction: vi.fn(async () => readPullRequest(null)),
    completeSource: vi.fn(async () => readDeliveryRecord(null)),
    setArchived: vi.fn(async () => task),
  }
  const tell = vi.fn<(taskId: string, error: string) => void>()
  const reload = vi.fn(async () => null)
  const runner = new DeliveryRunner({ all: () => [task], reload, tell }, server)
  return { server, runner, tell, change: (fields: object) => (task = taskWith(fields)) }
}

// Four passes lead to two requests. The first fails, and its key is forgotten. Of the two that
// start together, one finds the task at work and leaves it. The last finds the key among what is
// done, and returns before it tells anything.
test('one step a pass, never twice, and again after a failure', async () => {
  const { server, runner, tell } = trial({ state: 'draft', ci_state: 'passing' })
  server.pullRequestAction.mockRejectedValueOnce(new Error('GitHub is away.'))
  await runner.pass()
  expect(tell).toHaveBeenLastCalledWith('one', 'GitHub is away.')
  await Promise.all([runner.pass(), runner.pass()])
  await runner.pass()
  expect(server.pullRequestAction).toHaveBeenCalledTimes(2)
  const sent = { action: 'ready', target_url: URL, connection_name: null, confirmed: true }
  expect(server.pullRequestAction).toHaveBeenLastCalledWith('one', sent)
  expect(tell).toHaveBeenLastCalledWith('one', '')
})

// A refused claim is no failure, so its key stays among what is done: the second pass neither
// claims again nor starts a turn.
test('the agent mends a check only where the server has given the attempt out', async () => {
  const { server, runner } = trial({ state: 'open', checks: [FAILING] })
  server.claimDeliveryAutomation.mockResolvedValueOnce({ claimed: false, attempts: 2, limit: 2 })
  await runner.pass()
  await runner.pass()
  expect(server.claimDeliveryAutomation).toHaveBeenCalledExactlyOnceWith('one', `${URL}:1:test`)
  expect(server.turn).not.toHaveBeenCalled()
})

test('what the person stops while GitHub is asked is not done any more', async () => {
  const mergeable = { state: 'open', ci_state: 'passing', review_state: 'approved' }
  const { server, runner, change } = trial(mergeable)
  // The permission goes while the plan is being fetched, after the runner's first look at the
  // task. The other permissions keep the task automated, so it is the policy read afterwards that
  // rules out the merge.
  server.deliveryPlan.mockImplementationOnce(async () => {
    change({ delivery_policy: { ...ALL_ON, merge_when_approved: false } })
    return planOf(published(mergeable))
  })
  await runner.pass()
  expect(server.pullRequestAction).not.toHaveBeenCalled()
})

test('the agent gets all the evidence of a failing check', () => {
  const notes = [1, 2, 3, 4, 5].map((line) => ({ path: 'a.ts', start_line: line, title: 'No' }))
  const plan = planOf(published({ checks: [{ ...FAILING, detail: 'Bad', annotations: notes }] }))
  const [item] = plan.items
  const check = item?.pull_request_status?.checks[0]
  const prompt = item && check ? fixFailingCheckPrompt(item, check) : ''
  // The first line is the instruction and is cut off here. Five annotations must give five lines,
  // such as `a.ts:1: No`, after the detail.
  expect(prompt.split('\n').slice(1)).toEqual([
    '',
    'Failure evidence:',
    'Bad',
    ...notes.map(({ start_line: line }) => `a.ts:${line}: No`),
  ])
})

test('drafts are made for what was chosen and is still ready, or else for all that is', () => {
  const plan = planOf({ status: 'ready', folder_id: 'a' }, { status: 'ready', folder_id: 'b' })
  // 'gone' is no longer in the plan and drops out. An empty choice stands for all that is ready.
  expect(chosenAfter(['a', 'gone'], plan)).toEqual(['a'])
  expect(chosenAfter([], plan)).toEqual(['a', 'b'])
})

// Each row has two states that compete. A requested change wins over failing checks, and a draft
// stays a draft whatever its review says. Approval with `ci_state` 'none' is not enough to be
// ready to merge, so that row ends at 'Open'.
test.each([
  [{ state: 'open', review_state: 'changes_requested', ci_state: 'failing' }, 'Changes requested'],
  [{ state: 'open', review_state: 'approved', ci_state: 'pending' }, 'Checks running'],
  [{ state: 'open', review_state: 'approved', ci_state: 'none' }, 'Open'],
  [{ state: 'draft', review_state: 'changes_requested' }, 'Draft'],
])('how a pull request stands is told in one word: %o', (status, label) => {
  const [item] = planOf(published(status)).items
  expect(item && deliveryItemLabel(item)).toBe(label)
})
