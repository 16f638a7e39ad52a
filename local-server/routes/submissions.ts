import { randomUUID } from 'node:crypto'
import { asText, trimmed } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { json, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Connections } from '../connectors/connections'
import { openSubmissions, readSubmission } from '../connectors/submissions'
import type { Step, Submission } from '../connectors/submissions'
import { askedLocale, speakerOf } from '../speak'
import type { Conversations } from '../store/conversations'

/** A test is over too soon to be seen otherwise. */
const SHOWN_AT_LEAST_MS = 700

/** What people fill in where the agent asks for access, on its way into the vault. */
export function submissionRoutes(connections: Connections, conversations: Conversations) {
  const submissions = openSubmissions(connections)
  const goOn = (kind: 'approval' | 'confirmation', key: string) => async (call: Call) => {
    const step = await submissions.goOn(kind, asText((await call.json())[key]))
    return step ? json(step) : refuse(404, 'This test is not waiting any more.', 'not_found')
  }

  return [
    route('POST /connectors/submissions', async (call) => {
      const body = await call.json()
      const submission = readSubmission(body)
      if (!submission) return refuse(422, 'This form does not say what it connects.')
      const conversationId = asText(body.conversation_id) || null
      return follow(submission, conversationId, async () => {
        const step = await submissions.begin(submission)
        const say = speakerOf(askedLocale(call.headers['accept-language']))
        const said = say(step.said ?? '')
        if (said && conversationId && conversations.get(conversationId)) {
          await conversations.messages(conversationId).append({
            id: randomUUID(),
            role: 'assistant',
            content: said,
            created_at: new Date().toISOString(),
          })
        }
        return { step, said }
      })
    }),
    route('POST /connectors/submissions/replaces', async (call) => {
      const submission = readSubmission(await call.json())
      const label = trimmed(submission?.values['user_label'])
      const known = (label ? connections.all() : []).find(
        ({ engine, user_label }) => engine === submission?.engine && user_label === label,
      )
      return json({ replaces: known ? { name: known.name, label: known.user_label } : null })
    }),
    route('POST /connectors/submissions/allow-private', goOn('approval', 'approval_id')),
    route('POST /connectors/submissions/confirm', goOn('confirmation', 'confirm_id')),
    route('POST /connectors/submissions/cancel', async (call) => {
      const { approval_id: approval, confirm_id: confirm } = await call.json()
      submissions.cancel(asText(approval) || asText(confirm))
      return json({ status: 'cancelled' })
    }),
  ]
}

/** Tells how it goes as a turn of the agent does. The form learns of it by patches in the text. */
const follow = (
  { formId }: Submission,
  conversationId: string | null,
  run: () => Promise<{ readonly step: Step; readonly said: string }>,
): Reply => ({
  kind: 'events',
  open(channel) {
    const responseId = `resp_${randomUUID()}`
    const patch = (fields: object) => {
      const spec = JSON.stringify({ form_id: formId, ...fields })
      const delta = `\n\`\`\`data-vault-form-patch\n${spec}\n\`\`\`\n`
      channel.send({ type: 'response.output_text.delta', delta })
    }
    channel.send({
      type: 'response.created',
      response: { id: responseId, status: 'in_progress' },
      conversation_id: conversationId,
    })
    patch({ _is_probing: true, status_text: 'Testing the connection…', form_error: null })
    const shown = new Promise((resolve) => setTimeout(resolve, SHOWN_AT_LEAST_MS))
    Promise.all([run(), shown]).then(
      ([{ step, said }]) => {
        const { approval, confirmation, status } = step
        if (approval ?? confirmation) {
          channel.send({ type: 'connector_test', form_id: formId, approval, confirmation })
        }
        patch(step.patch)
        if (said) channel.send({ type: 'response.output_text.delta', delta: said })
        const response = { id: responseId, status }
        channel.send({ type: 'response.completed', response, conversation_id: conversationId })
        channel.end()
      },
      (error: unknown) => {
        console.error('A form could not be processed:', error)
        channel.send({ type: 'response.failed', error: 'The server could not test this.' })
        channel.end()
      },
    )
    return () => {}
  },
})
