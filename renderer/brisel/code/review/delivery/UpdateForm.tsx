/*
 * Lets the person write an update to a linked source and post it as progress or as the final
 * result. The text is kept per task and source, and can be filled from the agent's last message
 * while the field is empty. A successful post clears the text and tells the parent, while a failed
 * one leaves both as they were.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Select, Textarea } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodingEvent } from '../../../api/coding/records/events'
import type { SourceContext } from '../../../api/coding/records/session'
import { runTaskAction } from '../../data/task-actions'
import { providerLabel, sourceContextLabel } from '../../links/work-links'
import { useCodeEvents } from '../../session/live/use-code-session-live'
import { EMPTY_TIMELINE, foldTimeline } from '../../session/timeline/fold'
import { useKeptText } from '../kept'
import { useCanChange } from '../use-can-change'
import './delivery.css'

/**
 * These values are sent as the action of the request. The select's new value is also looked up
 * here, which narrows it to one of the two, and an unknown value leaves the kind unchanged.
 */
const KINDS = ['progress', 'result'] as const

/** What the agent said last. It comes in pieces, which the timeline puts together. */
function lastMessageOf(taskId: string, events: readonly CodingEvent[]): string {
  // Folds the events from an empty timeline on each call, which is why it runs on the click and
  // not while rendering.
  const { items } = foldTimeline(EMPTY_TIMELINE, taskId, events)
  // flatMap filters and maps in one pass: an item that is not an agent message adds an empty array
  // and so disappears.
  const said = items.flatMap((item) =>
    item.kind === 'event' && item.event.type === 'agent_message' ? [item.event.text.trim()] : [],
  )
  // Searches from the end and passes over blank messages: ['Done', ''] gives 'Done'. Without any
  // text the result is empty.
  return said.findLast((text) => text !== '') ?? ''
}

interface UpdateFormProps {
  readonly taskId: string
  readonly item: SourceContext
  readonly onPosted: () => void
}

/** Writes to an issue what came of the task. */
export function UpdateForm({ taskId, item, onPosted }: UpdateFormProps) {
  const t = useTexts('code')
  // The url is part of the key, so two sources of the same task do not share a draft.
  const [text, setText] = useKeptText(taskId, `update:${item.url}`)
  const [kind, setKind] = useState<(typeof KINDS)[number]>('result')
  const canChange = useCanChange(taskId)
  const { events, latestEvents } = useCodeEvents(taskId)
  const post = async () => {
    const { provider, url: target_url, connection_name } = item
    // Trimmed as in the test that disables the button, so text of spaces alone cannot be posted
    // from there.
    const request = { provider, target_url, connection_name, action: kind, text: text.trim() }
    // A refusal throws here and skips the two lines below, so the text stays and the form is not
    // reported as posted.
    await runTaskAction(() => codingApi.publish(taskId, { ...request, confirmed: true }), {
      reloadsList: true,
      keepsFiles: true,
    })
    // Comes before onPosted, which lets the parent close the form, so that the sent text is not
    // left behind as a draft.
    setText('')
    onPosted()
  }
  return (
    <div className="update-form">
      <Textarea
        rows={4}
        // The person has just asked to write here.
        // oxlint-disable-next-line jsx-a11y/no-autofocus
        autoFocus
        aria-label={t('sourceUpdate.placeholder', { target: sourceContextLabel(item) })}
        placeholder={t('sourceUpdate.placeholder', { target: sourceContextLabel(item) })}
        value={text}
        onChange={setText}
      />
      <Select
        size="sm"
        ariaLabel={t('sourceUpdate.typeAriaLabel')}
        value={kind}
        options={[
          { value: 'progress', label: t('sourceUpdate.progress') },
          { value: 'result', label: t('sourceUpdate.finalResult') },
        ]}
        onValueChange={(next) => setKind(KINDS.find((one) => one === next) ?? kind)}
      />
      {text === '' && latestEvents.agent_message?.latestWithText && (
        <Button variant="subtle" size="sm" onClick={() => setText(lastMessageOf(taskId, events))}>
          {t('sourceUpdate.useLatestSummary')}
        </Button>
      )}
      <Button
        variant="primary"
        size="sm"
        disabled={!canChange || text.trim() === ''}
        // What was refused stays in the field, and the panel says why.
        onClick={() => void post().catch(() => undefined)}
      >
        {t('sourceUpdate.postTo', { provider: providerLabel(item.provider) })}
      </Button>
    </div>
  )
}
