/** What a person saw while the agent worked is what they find after a reload. */
import { expect, test } from 'vitest'
// Steps have names, which would come later.
import '../../renderer/lib/i18n/english'
import { normalizeHistory } from '../../renderer/brisel/lib/turn/history'
import {
  answerOf,
  applyTurnEvent,
  createTurnActivity,
} from '../../renderer/brisel/lib/turn/turn-activity'
import { answerFigureSources } from '../../renderer/brisel/lib/turn/turn-replay'
import type { TurnActivity } from '../../renderer/brisel/lib/turn/types'
import { scenarios } from '../../local-server/practice/scenes/play'
import { startTestServer, turnEvents, type TestServer } from '../../local-server/testing'

/**
 * Folds the events of a response, one after another, into an activity and answers questions on the
 * way, since the turn would otherwise wait for a person. When anything in the loop throws, the
 * half-made activity gives only its conversation id to tail, and the fold starts again from an
 * empty one.
 */
async function follow(server: TestServer, response: Response): Promise<TurnActivity> {
  let activity = createTurnActivity()
  try {
    for await (const event of turnEvents(response)) {
      activity = applyTurnEvent(activity, event)
      // The event must be applied first: answer looks for the question among the steps of the
      // activity.
      if (event.type === 'response.ask_user') await answer(server, activity)
    }
    return activity
  } catch {
    // The connection was lost: the turn is read again from its beginning.
    return follow(server, await tail(server, activity))
  }
}

/**
 * From 0, because follow begins with an empty activity and needs the turn's first events as well.
 */
const tail = (server: TestServer, { conversationId }: TurnActivity): Promise<Response> =>
  server.call('GET', `/responses/tail?conversation_id=${conversationId}&from_seq=0`)

function answer(server: TestServer, { conversationId, steps }: TurnActivity): Promise<Response> {
  const question = steps.findLast((step) => step.badge === 'AskUser')?.data
  // The newest question gets its first option, whatever the scene asks.
  return server.call('POST', '/responses/answer', {
    conversation_id: conversationId,
    question_id: question?.question_id,
    values: [question?.options[0]?.value],
  })
}

test.each(scenarios)('$name: $shows', async ({ name }) => {
  const server = await startTestServer()
  const input = `/scenario ${name}`
  const live = await follow(server, await server.call('POST', '/responses', { input }))
  expect(['done', 'error']).toContain(live.status)
  // A finished turn that is read again must fold into the very same activity, so applyTurnEvent
  // may not bring in anything that differs between two readings, such as the time.
  expect(await follow(server, await tail(server, live))).toEqual(live)

  const { items } = await server.json('GET', `/conversations/${live.conversationId}/items`)
  const rows = normalizeHistory(live.conversationId, Array.isArray(items) ? items : [])
  // A turn that ends with config_required is expected as user, assistant, provider_required; one
  // with another error as user, assistant, error; one that is done as the first two alone.
  const failure = live.errorCode === 'config_required' ? 'provider_required' : 'error'
  const ends = live.status === 'error' ? [failure] : []
  expect(rows.map(({ role }) => role)).toEqual(['user', 'assistant', ...ends])
  const row = rows.find(({ role }) => role === 'assistant')
  // toEqual tells undefined from null and from an empty list, so what a row may lack is filled in
  // before it is compared.
  expect({
    content: row?.content,
    steps: row?.steps ?? [],
    figureSources: row?.figureSources ?? null,
    incompleteReason: row?.incompleteReason ?? null,
  }).toEqual({
    content: answerOf(live),
    steps: live.steps,
    figureSources: answerFigureSources(live),
    incompleteReason: live.incompleteReason,
  })
})
