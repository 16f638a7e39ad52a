import { asText, type JsonRecord } from '../../../shared/json'
import type { Call } from '../../../node/http/calls'
import { json } from '../../../node/http/replies'
import type { Coding } from '../../coding/coding'
import type { DeliveryPolicy } from '../../../shared/answers/coding/review'
import { Refusal } from '../../workbench/refusal'
import { items, taskRoute } from './coding-route'
import { answerWith } from './session-record'

/** Pull requests, and what the issues of a task hear of it. */
export const deliveryRoutes = (coding: Coding) => {
  const { deliveries, linkedWork, automation } = coding
  return [
    taskRoute(coding, 'GET /delivery', async (task) => json(await deliveries.plan(task))),
    taskRoute(coding, 'PUT /delivery-policy', async (task, call) => {
      const delivery_policy = policyIn(await call.json())
      // Lists begin with what was worked on last, which this is not.
      task.change({ delivery_policy, updated_at: task.session().updated_at })
      return answerWith(coding)(task)
    }),
    taskRoute(coding, 'POST /delivery-automation/claim', async (task, call) =>
      json(await automation.claim(task, asText((await call.json()).fingerprint))),
    ),
    taskRoute(coding, 'POST /draft-pull-requests', async (task, call) =>
      items(await deliveries.open(task, await confirmed(call))),
    ),
    taskRoute(coding, 'POST /pull-request-action', async (task, call) =>
      json(await deliveries.act(task, await confirmed(call))),
    ),
    taskRoute(coding, 'POST /publish', async (task, call) =>
      json(await linkedWork.publish(task, await confirmed(call))),
    ),
    taskRoute(coding, 'POST /source-action', async (task, call) =>
      json(await linkedWork.complete(task, await confirmed(call))),
    ),
  ]
}

/** Nothing leaves this machine that a person has not seen. */
async function confirmed(call: Call): Promise<JsonRecord> {
  const request = await call.json()
  if (request.confirmed !== true) throw new Refusal(400, 'This has to be confirmed first.')
  return request
}

const MOST_ATTEMPTS = 10

function policyIn(body: JsonRecord): DeliveryPolicy {
  const limit = Number(body.max_fix_attempts)
  return {
    fix_failing_checks: body.fix_failing_checks === true,
    mark_ready_when_passing: body.mark_ready_when_passing === true,
    merge_when_approved: body.merge_when_approved === true,
    complete_source_after_merge: body.complete_source_after_merge === true,
    archive_after_merge: body.archive_after_merge === true,
    max_fix_attempts: Number.isInteger(limit) ? Math.min(Math.max(limit, 0), MOST_ATTEMPTS) : 2,
  }
}
