/*
 * Turns what a person writes, picks, pastes or drops into calls of the props, for one coding task.
 * Text and file references live in a draft kept under the task's id, and what may be sent, and
 * how, is worked out from the session at each drawing. An Enter or a press of the button goes
 * through useSendWhenFree, which holds it back while the task is busy, then to sendText and on to
 * sendTaskPrompt. A picked command goes through runCommand, which may change the mode, fill the
 * field, call the App or send. Waiting presses, the liked delivery and the error belong to the
 * mounted composer and end with it.
 */
import { type ClipboardEvent, memo, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon } from '../../../ui'
import type { AgentCommand } from '../../api/coding/records/computers'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import { useComposerDraft } from '../../components/chat/composer-draft'
import { useFileChooser } from '../../components/common/use-file-chooser'
import { filesFromClipboard } from '../../components/common/file-transfer'
import { FileDropOverlay, useScreenDrop } from '../../components/common/use-file-drop'
import { AttachedNews } from '../../components/composer/attachments/AttachedNews'
import { type ComposerTextHandle, TextField } from '../../components/composer/text/TextField'
import { useTextPlace } from '../../components/composer/text/use-text-place'
import { composerState, deliveryNow, placeholderKey, withMention } from './composer-state'
import type { PaletteItem } from './palette/palette-items'
import { SkillDetailDialog } from './palette/SkillDetailDialog'
import { ComposerAddMenu } from './parts/ComposerAddMenu'
import { PermissionPicker } from './parts/PermissionPicker'
import { planModeCommand } from './parts/plan-mode'
import { PromptReferenceChips } from './parts/PromptReferenceChips'
import { localFileReferences, mergePromptReferences } from './parts/references'
import { type CodeTaskComposerProps, sameComposerProps } from './composer-props'
import { SendControls } from './SendControls'
import {
  chooseMode,
  readTaskDraft,
  recoverTaskPrompt,
  sendTaskPrompt,
  taskDraftKey,
  useChosenMode,
  useDraftReferences,
  writeDraftReferences,
} from './task-draft'
import { usePromptMenus } from './use-prompt-menus'
import '../../components/composer/composer.css'
import './code-composer.css'

/** Where people write to the agent of a coding task. Each task has a composer of its own. */
export const CodeTaskComposer = memo(
  (props: CodeTaskComposerProps) => <TaskComposer key={props.session.id} {...props} />,
  sameComposerProps,
)

/**
 * Keyed by the task's id above, so its own state starts afresh with another task. The comparison
 * in sameComposerProps leaves the callbacks out: a new callback alone causes no redraw, and the
 * one from the last drawing stays in use.
 */
function TaskComposer(props: CodeTaskComposerProps) {
  const { session, busy, planning, history } = props
  const taskId = session.id
  const t = useTexts('code')
  const [text, setText] = useComposerDraft(taskDraftKey(taskId))
  const references = useDraftReferences(taskId)
  const chosenMode = useChosenMode(session)
  const state = composerState(session, planning, chosenMode)
  // What the person likes is kept apart from what holds now. With 'steer' liked, delivery is
  // 'steer' while the agent runs, 'queue' once it waits for an answer, and 'turn' when it is idle.
  const [liked, setLiked] = useLikedDelivery(state.isWaiting)
  const delivery = deliveryNow(state, liked)
  const [viewed, setViewed] = useState<SkillLibraryItem | null>(null)
  const field = useRef<ComposerTextHandle>(null)
  // Replaces the whole text and puts the caret behind it: for '/fix ' both ends of the selection
  // are 5. Before the field is mounted this does nothing.
  const write = (next: string) => field.current?.replaceAll(next, [next.length, next.length])
  const attaching = useAttaching(taskId, field)
  useArrivals(props)

  const canPlanNow = state.canChangeMode && !state.isRunning
  // Empties the field as well, so that a typed '/plan' does not stay behind as a prompt.
  const flipMode = () => {
    chooseMode(session, state.mode === 'plan' ? 'build' : 'plan')
    write('')
  }
  // Takes the text as an argument, because a press that waited may stand for a part of the draft.
  const sendText = async (written: string) => {
    const prompt = written.trim()
    if (prompt === '' || state.isBlocked) return
    // This holds for exactly '/plan'. With more behind it, or while the agent runs, it goes out
    // like any other prompt.
    if (prompt === '/plan' && canPlanNow) return flipMode()
    const changesMode = state.isModeChanged && state.canChangeMode
    // Read at the moment of sending: a press may have waited, and files may have come or gone
    // since.
    const { references: given } = readTaskDraft(taskId)
    const hasArrived = await sendTaskPrompt(taskId, { text: prompt, references: given }, () =>
      changesMode
        ? props.onModeSend(prompt, state.mode, given)
        : props.onSend(prompt, delivery, given),
    )
    // The choice is dropped once the prompt has arrived, and the mode then follows the session
    // again. After a failure it stays, so a second try goes out in the same mode.
    if (hasArrived && changesMode) chooseMode(session, undefined)
  }
  const send = useSendWhenFree(taskId, busy, (written) => void sendText(written))
  // The order of the checks matters. A change of mode, a command that still needs words and one
  // for the App are dealt with before busy or blocked is looked at, as none of them sends a
  // prompt.
  const runCommand = (command: AgentCommand) => {
    if (command.name === 'plan' && canPlanNow) return flipMode()
    const prompt = `/${command.name}`
    if (command.argument_hint) return write(`${prompt} `)
    if (command.action === 'client') {
      write('')
      return props.onClientCommand(command)
    }
    if (busy) {
      // It waits for its turn, as every prompt does.
      write(prompt)
      // send reads the draft and takes no text, so the command has to be written there first.
      return send()
    }
    if (state.isBlocked) return
    // A picked command does not steer: while the agent runs it queues, even where 'steer' is
    // liked.
    const way = state.isRunning ? 'queue' : 'turn'
    void sendTaskPrompt(taskId, { text: prompt, references: [] }, () =>
      props.onSend(prompt, way, []),
    )
  }
  const choose = (item: PaletteItem) =>
    item.kind === 'skill' ? write(`${item.invocation} `) : runCommand(item.command)

  // The agent's own 'plan' gives way to planModeCommand, which changes the mode here. While the
  // mode cannot be changed, the menu has neither.
  const offered = props.commands.filter(({ name }) => name !== 'plan')
  const menu = usePromptMenus({
    session,
    text,
    commands: canPlanNow ? [planModeCommand(state.mode === 'plan'), ...offered] : offered,
    history,
    setText,
    write,
    onMention: (file) => {
      write(withMention(text, file.name))
      writeDraftReferences(taskId, (now) => mergePromptReferences(now, [file]))
    },
    onChoose: choose,
    onView: setViewed,
  })
  const place = useTextPlace(text, setText)
  const composer = useRef<HTMLDivElement>(null)
  const isDragging = useScreenDrop(composer, { onFiles: attaching.attach })
  const onPaste = (event: ClipboardEvent) => {
    const files = filesFromClipboard(event.clipboardData)
    // Without files the browser pastes the text as usual.
    if (files.length === 0) return
    event.preventDefault()
    attaching.attach(files)
  }
  return (
    <div className="composer" ref={composer}>
      <div className={cx('composer-frame code-composer', isDragging && 'is-dragging')}>
        <PromptReferenceChips
          references={references}
          busy={busy}
          onRemove={(path) =>
            writeDraftReferences(taskId, (now) => now.filter((one) => one.path !== path))
          }
        />
        <AttachedNews names={references.map(({ name }) => name)} />
        <TextField
          ref={field}
          text={text}
          onText={setText}
          onSend={send}
          onPaste={onPaste}
          placeholder={t(placeholderKey(session, state, delivery))}
          label={t('composer.inputAriaLabel')}
          disabled={state.hasNotStarted}
          place={place}
          menu={menu}
          names={NO_NAMES}
        />
        {attaching.error && (
          <p className="composer-error" role="alert">
            <Icon of="alert" size={14} />
            {attaching.error}
          </p>
        )}
        {state.modeNote && <output className="code-composer-note">{t(state.modeNote)}</output>}
        <div className="composer-tools">
          <ComposerAddMenu
            disabled={busy}
            onAttach={attaching.chooseFiles}
            planMode={state.mode === 'plan'}
            planDisabled={state.isRunning}
            onPlanChange={
              state.canChangeMode || chosenMode
                ? (isPlan) => chooseMode(session, isPlan ? 'plan' : 'build')
                : undefined
            }
          />
          {state.mode === 'plan' && (
            <span className="code-composer-when">{t('composer.whenBuilding')}</span>
          )}
          <PermissionPicker
            value={session.permission_mode}
            disabled={busy || state.isRunning}
            disabledReason={state.isRunning ? t('composer.permissionsLocked') : undefined}
            onChange={props.onPermissionChange}
          />
          <span className="grow" />
          <SendControls
            state={state}
            delivery={delivery}
            isBlank={text.trim() === ''}
            onSend={() => {
              send()
              // The button goes, and the person may have more to say.
              field.current?.focus()
            }}
            onStop={props.onStop}
            onDelivery={setLiked}
          />
        </div>
        <FileDropOverlay active={isDragging} label={t('composer.dropHint')} />
      </div>
      {attaching.chooser}
      <SkillDetailDialog item={viewed} onClose={() => setViewed(null)} />
    </div>
  )
}

/** Skills of code tasks are called otherwise than by a slash. */
const NO_NAMES: ReadonlySet<string> = new Set()

/**
 * While something is being done to the task, each Enter waits for its turn. Whoever has changed the text by
 * then has thought better of it.
 */
function useSendWhenFree(taskId: string, busy: boolean, send: (written: string) => void) {
  // Pieces of the draft, one for each press. Joined, they give the draft as it was at the last
  // press.
  const waiting = useRef<readonly string[]>([])
  // Sends one piece each time busy ends. After Enter on 'fix it' and again on 'fix it and test',
  // the pieces are 'fix it' and ' and test': the first goes, the second waits for the next end. If
  // the draft no longer begins with them, all are dropped. Leading blanks are ignored, as what is
  // left of a draft may begin with one.
  const sendNext = useEffectEvent(() => {
    const [next, ...others] = waiting.current
    const { text } = readTaskDraft(taskId)
    const isUnchanged = text.trimStart().startsWith(waiting.current.join('').trimStart())
    waiting.current = isUnchanged ? others : []
    if (next !== undefined && isUnchanged) send(next)
  })
  useEffect(() => {
    if (!busy) sendNext()
  }, [busy])
  return () => {
    // The draft, not the text of the last drawing: two quick presses would send that twice.
    const { text } = readTaskDraft(taskId)
    // A press while busy adds just what is new. A second Enter on the same text adds nothing, and
    // a rewritten text replaces all earlier pieces.
    const before = waiting.current.join('')
    if (!busy) send(text)
    else if (!text.startsWith(before)) waiting.current = [text]
    else if (text.length > before.length) {
      waiting.current = [...waiting.current, text.slice(before.length)]
    }
  }
}

/** How a message goes to an agent at work. Once that has asked something, messages wait again. */
function useLikedDelivery(isWaiting: boolean) {
  const [liked, setLiked] = useState<'queue' | 'steer'>('queue')
  const [wasWaiting, setWasWaiting] = useState(isWaiting)
  // Set while drawing, so the old choice is not shown first. The test against the last value keeps
  // this from repeating. When the wait ends nothing is set: 'queue' stays until the person picks
  // again.
  if (wasWaiting !== isWaiting) {
    setWasWaiting(isWaiting)
    if (isWaiting) setLiked('queue')
  }
  return [liked, setLiked] as const
}

/** Files from this computer: chosen, dropped or pasted. */
function useAttaching(taskId: string, field: { readonly current: ComposerTextHandle | null }) {
  const [error, setError] = useState('')
  const goOn = () => field.current?.focus()
  const attach = (files: readonly File[]) => {
    if (files.length === 0) return
    const found = localFileReferences(files)
    // A selection that is refused leaves the references as they were, and one that is accepted
    // clears the earlier error.
    setError(found.ok ? '' : found.reason)
    if (found.ok) {
      writeDraftReferences(taskId, (now) => mergePromptReferences(now, found.references))
    }
    goOn()
  }
  return { error, attach, ...useFileChooser(attach, { onCancel: goOn }) }
}

/** Brings back a prompt that never arrived. */
function useArrivals({ session, history }: CodeTaskComposerProps): void {
  const taskId = session.id
  const { queued_instructions: queued } = session
  useEffect(() => {
    // A task has at least the prompt that began it: without one, its history is not there yet.
    if (history.length === 0) return
    // Queued prompts count as arrived too, though they are not in the history yet.
    recoverTaskPrompt(taskId, [...history, ...queued.map(({ prompt }) => prompt)])
  }, [taskId, history, queued])
}
