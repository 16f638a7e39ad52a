/*
 * Stacks the notices, whatever the agent asks, and the composer at the foot of a coding task. The
 * session decides which decisions are shown; the task's events give the earlier prompts and part
 * of the notices. One result of useTaskRequests serves every part, so an answer given in one place
 * is known in the others. The engine settles which commands and modes the composer may offer.
 */
import { type KeyboardEvent, useMemo } from 'react'
import { BUDGET_DENIED_URL } from '../../../lib/hosted/hosted-links'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import type { AgentCommand, CodingEngine } from '../../api/coding/records/computers'
import { taskCan, type CodingSession } from '../../api/coding/records/session'
import { useDockHeightVar } from '../../components/transcript/scroll/use-dock-height-var'
import { userMessageHistory } from '../../lib/code-tasks/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { modelLabel } from '../../lib/models/model-names'
import { usageActionUrl } from '../../lib/usage/usage-links'
import { USAGE_ACTIONS } from '../../lib/usage/usage-texts'
import { useOpenBilling } from '../../state/account/plan-upgrade'
import { useUsageContext } from '../../state/account/usage'
import { settings } from '../../state/data/settings'
import { focusComposer } from '../../state/store/composer'
import { useCodeTaskActions } from '../data/task-actions'
import { ComposerLip } from '../notices/ComposerLip'
import { composerNotices } from '../notices/composer-notices'
import { useNoticeRotation } from '../notices/use-notice-rotation'
import { useCodeEvents } from '../session/live/use-code-session-live'
import { canRunClientCommand } from '../places/client-commands'
import { CodeTaskComposer } from './CodeTaskComposer'
import type { CodeTaskComposerProps } from './composer-props'
import { CodeApprovalDecision } from './decisions/CodeApprovalDecision'
import { CodePlanDecision } from './decisions/CodePlanDecision'
import { CodeQuestionForm } from './decisions/CodeQuestionForm'
import { PromptQueue } from './PromptQueue'
import { useTaskRequests } from './use-task-requests'
import '../../components/transcript/dock.css'

interface CodeTaskDockProps extends Pick<CodeTaskComposerProps, 'onClientCommand'> {
  readonly session: CodingSession
  /** The agent that works on the task. Undefined while nobody knows, or where it is gone. */
  readonly engine: CodingEngine | undefined
  /**
   * For a local task this reaches the composer as planning.isLoading, and while the agent is idle
   * nothing can be sent until it ends.
   */
  readonly areEnginesLoading: boolean
  /** What could not be read or done. */
  readonly error: string
  readonly isReopening: boolean
  readonly onReopen: () => void
  /** Missing where nobody can choose another one. */
  readonly onChooseModel?: () => void
}

/** Below the talk of a coding task: what it has to say, what it asks, and where people write to it. */
export function CodeTaskDock(props: CodeTaskDockProps) {
  const { session, engine, areEnginesLoading } = props
  const t = useTexts('code')
  const { isBusy } = useCodeTaskActions()
  // Called once here and handed down. Its answered entry hides an approval as soon as that has
  // been decided, before the session says so.
  const requests = useTaskRequests(session)
  const { events } = useCodeEvents(session.id)
  // Kept while the events are the same, since the composer looks for lost prompts whenever this
  // list changes.
  const history = useMemo(() => userMessageHistory(events), [events])
  // With both pending, the question is shown and the approval comes after it. If a second approval
  // arrives while the answer to the first is still on its way, it is shown but cannot be pressed
  // yet.
  const { pending_approval: approval, pending_question: question } = session
  // A finished turn in plan mode leaves a plan to decide on. A plan still being made, or a
  // finished build, shows no such choice.
  const isPlanReady = session.task_mode === 'plan' && session.status === 'completed'
  // A missing value counts as local. For a task on another computer both planning flags are false,
  // so loading engines do not hold up its composer.
  const isLocal = session.computer_is_local !== false
  return (
    <div className="chat-dock" ref={useDockHeightVar()}>
      {/* It has the focus between two decisions, and nothing of its own to do with keys. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions */}
      <section
        className="chat-dock-column"
        aria-label={t('composer.inputAriaLabel')}
        tabIndex={-1}
        data-decision-home=""
        onKeyDown={writeOn}
      >
        <Notices {...props} requests={requests} isBusy={isBusy} />
        {question && (
          <CodeQuestionForm
            question={question}
            busy={false}
            onAnswer={(answers) => requests.answer(question.id, answers)}
          />
        )}
        {isPlanReady && (
          <CodePlanDecision
            key={session.id}
            taskId={session.id}
            busy={isBusy}
            onBuild={requests.build}
            onRevise={requests.revise}
          />
        )}
        {approval && !question && approval.id !== requests.answered?.id && (
          <CodeApprovalDecision
            approval={approval}
            busy={requests.answered?.isOnItsWay === true}
            onDecision={(decision) => void requests.decide(approval.id, decision)}
          />
        )}
        <CodeTaskComposer
          session={session}
          busy={isBusy}
          planning={{
            isSupported: isLocal && engine?.features.planning === 'supported',
            isLoading: isLocal && areEnginesLoading,
          }}
          commands={commandsFor(session, engine)}
          history={history}
          onSend={requests.send}
          onModeSend={requests.sendInMode}
          onStop={requests.stop}
          onClientCommand={props.onClientCommand}
          onPermissionChange={requests.setPermission}
        />
      </section>
    </div>
  )
}

/** Whoever begins to write after a decision means the message. The letter goes where the focus is by then. */
function writeOn({ target, currentTarget, key, ...held }: KeyboardEvent): void {
  // Names such as 'Enter' or 'Tab' are longer than one character and drop out, as does the space,
  // which scrolls. Shift is not tested, so capitals count, and so do digits and signs.
  const isLetter = key.length === 1 && key !== ' ' && !held.ctrlKey && !held.metaKey && !held.altKey
  // Keys pressed in the forms and in the text field bubble up to here, and must not move the
  // focus. The event's default is left alone, or the letter would be lost.
  if (isLetter && target === currentTarget) focusComposer()
}

interface NoticesProps extends CodeTaskDockProps {
  /**
   * The dock's own result, not a second call of the hook.
   */
  readonly requests: ReturnType<typeof useTaskRequests>
  readonly isBusy: boolean
}

/**
 * Shows one notice at a time: nothing, the queue of prompts, or a strip with the actions a notice
 * may need. Every hook stands before the first return, as React needs them in the same order at
 * each drawing.
 */
function Notices(props: NoticesProps) {
  const { session, error, isReopening, requests } = props
  const { latestEvents } = useCodeEvents(session.id)
  const { modelLabels } = useStore(settings)
  // Undefined as long as the usage is not known.
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner
  const openBilling = useOpenBilling()
  const notices = composerNotices({
    session,
    sessionEvent: latestEvents.session?.latest,
    errorEvent: latestEvents.error?.latest,
    isReopening,
    error,
    modelLabel: (id) => modelLabel(id, modelLabels),
  })
  const { notice, furtherCount, showNext, dismiss } = useNoticeRotation(notices, session.id)
  if (!notice) return null
  if (notice.queue) {
    // The same test as in composerState. With an approval pending, a queued message can be removed
    // but not steered, just as a new one can then only be queued.
    const isWaiting = Boolean(session.pending_question ?? session.pending_approval)
    return (
      <PromptQueue
        instructions={session.queued_instructions}
        canSteer={isCodeTaskActive(session.status) && !isWaiting}
        busy={props.isBusy}
        onSteer={requests.steerQueued}
        onRemove={requests.removeQueued}
        furtherCount={furtherCount}
        onShowNext={showNext}
      />
    )
  }
  return (
    <ComposerLip
      notice={notice}
      furtherCount={furtherCount}
      onShowNext={showNext}
      onDismiss={dismiss}
      onChooseModel={props.onChooseModel}
      onReopen={props.onReopen}
      onAllowWrites={requests.allowWrites}
      onAddCredits={(trigger) =>
        openBilling(usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner }), trigger, 'code')
      }
      onViewBudgets={() => openBilling(BUDGET_DENIED_URL, 'budget_exceeded', 'code')}
    />
  )
}

/**
 * Commands of the App are judged one by one, the agent's own all together by what the task can do.
 * Without an engine the list is empty. It is a new list at each drawing, which costs the composer
 * no redraw: sameComposerProps compares the names.
 */
const commandsFor = (
  session: CodingSession,
  engine: CodingEngine | undefined,
): readonly AgentCommand[] =>
  (engine?.commands ?? []).filter((command) =>
    command.action === 'client'
      ? canRunClientCommand(session, command)
      : taskCan(session, 'slash_commands'),
  )
