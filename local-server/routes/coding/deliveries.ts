import { asText, type JsonRecord } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import type { DeliveryPolicy } from '../../../shared/answers/coding/review'
import { Refusal } from '../../workbench/refusal'
import { items, taskRoute } from './coding-route'
import { answerWith } from './session-record'

/** Pull requests, and what the issues of a task hear of it. */
export const deliveryRoutes = (coding: Coding) => {
  const { deliveries, linkedWork, automation } = coding
  return [
    taskRoute(coding, 'GET /delivery', (task) => deliveries.plan(task)),
    taskRoute(coding, 'PUT /delivery-policy', async (task, { body }) => {
      const delivery_policy = policyIn(body)
      // Lists begin with what was worked on last, which this is not.
      task.change({ delivery_policy, updated_at: task.session().updated_at })
      return answerWith(coding)(task)
    }),
    taskRoute(coding, 'POST /delivery-automation/claim', (task, { body }) =>
      automation.claim(task, asText(body.fingerprint)),
    ),
    taskRoute(coding, 'POST /draft-pull-requests', async (task, { body }) =>
      items(await deliveries.open(task, confirmed(body))),
    ),
    taskRoute(coding, 'POST /pull-request-action', (task, { body }) =>
      deliveries.act(task, confirmed(body)),
    ),
    taskRoute(coding, 'POST /publish', (task, { body }) =>
      linkedWork.publish(task, confirmed(body)),
    ),
    taskRoute(coding, 'POST /source-action', (task, { body }) =>
      linkedWork.complete(task, confirmed(body)),
    ),
  ]
}

/** Nothing leaves this machine that a person has not seen. */
function confirmed(body: JsonRecord): JsonRecord {
  if (body.confirmed !== true) throw new Refusal(400, 'This has to be confirmed first.')
  return body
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
