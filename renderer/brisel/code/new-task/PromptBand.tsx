/*
 * Renders the prompt of a new task: the text field, the chips of its references and the dialog
 * that shows one skill. The text lives in draft.prompt, and both the field and the command palette
 * read it from there. Typing reaches it through prompt.setText, while a palette choice or a plan
 * switch goes through write, which acts on the field's own handle. Sending ends either in a plan
 * switch or in the parent's onStart.
 */
import { type ClipboardEvent, type RefObject, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import { type ComposerTextHandle, TextField } from '../../components/composer/text/TextField'
import { useTextPlace } from '../../components/composer/text/use-text-place'
import { SkillDetailDialog } from '../composer/palette/SkillDetailDialog'
import { takingKeys, useCommandPalette } from '../composer/palette/use-command-palette'
import { planModeCommand } from '../composer/parts/plan-mode'
import { PromptReferenceChips } from '../composer/parts/PromptReferenceChips'
import type { NewTaskDraft } from './draft/use-new-task-draft'
import type { PlanChoice } from './WhoBar'
import './new-task.css'

interface PromptBandProps {
  readonly field: RefObject<ComposerTextHandle | null>
  readonly draft: NewTaskDraft
  readonly projectId: string | null
  readonly plan: PlanChoice
  readonly busy: boolean
  readonly onPaste: (event: ClipboardEvent) => void
  readonly onStart: () => void
}

/** What a task is to do, with its files. A slash opens what it can begin with. */
export function PromptBand(props: PromptBandProps) {
  const { field, draft, projectId, plan, busy } = props
  const { prompt, agent } = draft
  const t = useTexts('code')
  const [viewed, setViewed] = useState<SkillLibraryItem | null>(null)
  const place = useTextPlace(prompt.text, prompt.setText)
  // Both ends of the range are text.length, the end of the new text: "/fix " gives 5 and 5. While
  // no field is mounted the call does nothing.
  const write = (text: string) => field.current?.replaceAll(text, [text.length, text.length])
  // The field is emptied too, so the command that caused the switch does not stay behind as the
  // prompt.
  const togglePlan = () => {
    plan.change(!plan.isOn)
    write('')
  }
  // Until an engine is known the list is empty. Its own "plan" is dropped because planModeCommand
  // takes that place below, and only where planning is available.
  const commands = (agent.engine?.commands ?? []).filter(
    ({ action, name }) => action !== 'client' && name !== 'plan',
  )
  const palette = useCommandPalette({
    text: prompt.text,
    projectId,
    agentLabel: agent.engine?.label ?? '',
    commands: plan.isAvailable ? [planModeCommand(plan.isOn), ...commands] : commands,
    dropsDown: true,
    setText: prompt.setText,
    write,
    // Client commands were filtered out above, so one that arrives here can only come from
    // planModeCommand. Anything else becomes text in the field.
    onChoose(item) {
      if (item.kind === 'command' && item.command.action === 'client') togglePlan()
      // The space ends the search: the next Enter is for the start.
      else write(`${item.invocation} `)
    },
    onView: setViewed,
  })
  // The whole trimmed prompt must equal the command: " /plan " switches planning, but "/plan the
  // move" starts a task. Where planning is not available, "/plan" itself goes to onStart.
  const send = () => {
    if (prompt.text.trim() === '/plan' && plan.isAvailable) togglePlan()
    else props.onStart()
  }
  return (
    <>
      <TextField
        ref={field}
        text={prompt.text}
        onText={prompt.setText}
        onSend={send}
        onPaste={props.onPaste}
        placeholder={t('newTask.promptPlaceholder')}
        label={t('newTask.promptAriaLabel')}
        disabled={busy}
        place={place}
        menu={{ ...palette, takesKey: takingKeys(palette.actOf) }}
        names={NO_NAMES}
      />
      <PromptReferenceChips references={prompt.references} busy={busy} onRemove={prompt.detach} />
      <SkillDetailDialog item={viewed} onClose={() => setViewed(null)} />
    </>
  )
}

/** Skills of code tasks are called otherwise than by a slash. */
const NO_NAMES: ReadonlySet<string> = new Set()
