import { type KeyboardEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Textarea } from '../../../../ui'
import { useKeptText } from '../../review/kept'
import { CodeDecisionTray } from './CodeDecisionTray'
import { isOnButton, isPlainKeyPress } from './decision-keys'
import './decisions.css'

/** What the agent is told when a plan is to be built. It reads English in every language of the page. */
export const PLAN_BUILD_PROMPT =
  'Implement the plan we just reviewed. Verify the result and report what changed.'

interface CodePlanDecisionProps {
  readonly taskId: string
  readonly busy: boolean
  readonly onBuild: () => Promise<unknown>
  readonly onRevise: (changes: string) => Promise<unknown>
}

/** What becomes of a finished plan. Draw it anew for each task. */
export function CodePlanDecision({ taskId, busy, onBuild, onRevise }: CodePlanDecisionProps) {
  const t = useTexts('code')
  const [changes, setChanges] = useKeptText(taskId, 'plan')
  // What was written earlier opens the field, and sending it closes the field: also that of a card for the
  // next plan, which may be there before the answer is.
  const [choice, choose] = useState<'revise' | 'decide' | null>(null)
  const isRevising = choice === null ? changes !== '' : choice === 'revise'
  const { isBusy, error, run } = useAct()
  const isWorking = busy || isBusy
  const decide = (act: () => Promise<unknown>) => {
    const decideAndForget = async () => {
      await act()
      setChanges('')
      choose(null)
    }
    if (!isWorking) void run(decideAndForget, t('planDecision.error'))
  }
  const build = () => decide(onBuild)
  const onKey = (event: KeyboardEvent) => {
    if (isRevising || !isPlainKeyPress(event, 'Enter') || isOnButton(event)) return
    event.preventDefault()
    build()
  }
  const actions = isRevising
    ? {
        secondary: {
          label: t('planDecision.cancelRevision'),
          onClick: () => choose('decide'),
        },
        primary: {
          label: t('planDecision.update'),
          disabled: isWorking || changes.trim() === '',
          onClick: () => decide(() => onRevise(changes.trim())),
        },
      }
    : {
        secondary: {
          label: t('planDecision.revise'),
          disabled: isWorking,
          onClick: () => choose('revise'),
        },
        primary: {
          label: t('planDecision.build'),
          shortcut: 'Enter',
          tooltip: t('planDecision.buildTooltip'),
          disabled: isWorking,
          onClick: build,
        },
      }
  return (
    <CodeDecisionTray
      label={t('planDecision.label')}
      asks={t('planDecision.question')}
      kind={t('planDecision.kind')}
      icon="list"
      actions={{
        ...actions,
        leading: error && (
          <span className="decision-error" role="alert">
            {error}
          </span>
        ),
      }}
      onKey={onKey}
    >
      <h2 className="decision-question">{t('planDecision.question')}</h2>
      {isRevising && (
        <div className="decision-changes">
          <Textarea
            rows={3}
            // The person has just asked to write here.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus
            aria-label={t('planDecision.changesAriaLabel')}
            placeholder={t('planDecision.changesPlaceholder')}
            disabled={isWorking}
            value={changes}
            onChange={(text) => {
              choose('revise')
              setChanges(text)
            }}
          />
        </div>
      )}
    </CodeDecisionTray>
  )
}
