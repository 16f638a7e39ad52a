import {
  type ClipboardEvent,
  memo,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { flushSync } from 'react-dom'
import { subscribeDraftAttachments } from '../../../lib/drafts/composer-attachments'
import { getComposerDraft, keyNow, saveComposerDrafts } from '../../../lib/drafts/composer-drafts'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { useDelayedFlag } from '../../../lib/use-delayed-flag'
import { isTouch } from '../../../lib/page/touch'
import { cx, Icon, IconButton, Spinner } from '../../../ui'
import type { ProjectRecord } from '../../lib/projects'
import type { TaskMode } from '../../lib/task-modes/task-modes'
import { openQuestion } from '../../lib/turn/open-question'
import { attachFiles, removeAttachment } from '../../state/actions/attachments'
import { stopHere } from '../../state/actions/chat'
import { tellUnsent } from '../../state/send/tell-unsent'
import {
  composerAttachments,
  composerKey,
  composerPrefill,
  type ComposerPrefill,
  keyOfProject,
} from '../../state/store/composer'
import { selectedProject } from '../../state/store/projects'
import { findTask, tasks } from '../../state/store/tasks'
import { useRunning, liveSteps, workOf } from '../../state/store/work'
import { useComposerDraft } from '../chat/composer-draft'
import { useFileChooser } from '../common/use-file-chooser'
import { Dictation, type DictationHandle } from '../voice/parts'
import { AddContextMenu } from './attachments/AddContextMenu'
import { AttachedNews } from './attachments/AttachedNews'
import { AttachmentStrip } from './attachments/attachments'
import { type ComposerOutput, type ComposerSend, KEEP_TEXT } from './composer-send'
import { ComposerText } from './text/ComposerText'
import type { ComposerTextHandle } from './text/TextField'
import { filesFromClipboard, renameClipboardImages } from '../common/file-transfer'
import { changeSending, sendingOf, useDraftSending } from './draft-sending'
import { ModelControls } from './ModelControls'
import { ProjectControl } from './ProjectControl'
import type { SlashMenuItem } from './text/slash-menu'
import { TaskModeChip } from './TaskModeChip'
import { useTypingSignal } from './use-typing-signal'
import { UsageNoticeBar } from './UsageNoticeBar'
import { FileDropOverlay, useScreenDrop } from '../common/use-file-drop'
import './composer.css'

export interface ComposerProps {
  readonly onSend: ComposerSend
  /** The task that it writes to. Without it, each message begins a task. */
  readonly taskId?: string
  /** Where its tasks begin. Without it the person picks a project. */
  readonly project?: ProjectRecord
  readonly placeholder?: string
  /** The caret is in the field from the start, unless something else has the focus. */
  readonly startsFocused?: boolean
  /** Decides alone whether a text can be sent. */
  readonly canSend?: ((text: string) => boolean) | null
  readonly onValueChange?: (text: string) => void
  readonly onTypingChange?: (typing: boolean) => void
  readonly taskMode?: TaskMode | null
  readonly onClearTaskMode?: () => void
}

/** What the agent has asked. The text answers it, and why it could not goes with the question. */
const useQuestionId = (taskId: string | undefined): string | undefined =>
  useSyncExternalStore(tasks.subscribe, () =>
    taskId === undefined ? undefined : openQuestion(liveSteps(workOf(taskId)))?.data.question_id,
  )

/** Whose skills are offered: a task keeps its project, the next one gets the one that is picked. */
function useProjectName({ taskId, project }: ComposerProps): string | undefined {
  const picked = useStore(selectedProject)
  const find = () => findTask(taskId)?.projectName ?? undefined
  const ofTask = useSyncExternalStore(tasks.subscribe, find)
  return taskId === undefined ? (project ?? picked)?.name : (ofTask ?? project?.name)
}

/** Where messages are written, with all that goes out with them. What happens then is the caller's. */
export function Composer(props: ComposerProps) {
  const { taskId, project, onValueChange, taskMode } = props
  const t = useTexts('chat')
  const draftKey = taskId ?? (project ? keyOfProject(project) : 'new')
  const [text, setText] = useComposerDraft(draftKey)
  const field = useRef<ComposerTextHandle>(null)
  const [isInFence, setIsInFence] = useState(false)
  const noteTyping = useTypingSignal(props.onTypingChange)
  const sending = useSending(props, { draftKey, text, setText })
  const { isBusy, error, setError, output, setOutput } = sending
  const goOn = useCallback(() => field.current?.focus(), [])
  const attaching = useAttaching(draftKey, setError, goOn)
  const { attachments, attach, remove, chooser, chooseFiles } = attaching
  const composer = useRef<HTMLDivElement>(null)
  const isDragging = useScreenDrop(composer, { onFiles: attach, disabled: isBusy })
  const isStreaming = useRunning()(taskId ?? '')
  const projectName = useProjectName(props)

  const tellValue = useEffectEvent(() => onValueChange?.(text))
  useEffect(() => tellValue(), [text])
  usePrefill((given) => {
    setError('')
    const next = given.append && text !== '' ? `${text}\n${given.text}` : given.text
    field.current?.replaceAll(next, given.select ?? [next.length, next.length])
    if (given.send) void sending.send(next)
  })
  const dictation = useRef<DictationHandle>(null)
  const append = useCallback<ComposerTextHandle['append']>(
    (more, phrase) => field.current?.append(more, phrase),
    [],
  )
  const latest = useRef(() => {})
  useEffect(() => {
    // The draft, not the text of the last drawing: that is gone as soon as it is sent.
    const send = () => void sending.send(getComposerDraft(draftKey))
    latest.current = () => {
      const lastWords = dictation.current?.finish()
      if (lastWords) void lastWords.then(send)
      else send()
    }
  })
  const sendNow = useCallback(() => latest.current(), [])
  const stop = useCallback(() => taskId !== undefined && stopHere(taskId), [taskId])
  // The keyboard of a phone comes when it is called.
  const startsFocused = (props.startsFocused ?? false) && !isTouch()
  useEffect(() => {
    // Whoever came by a button of the frame has left that behind; a dialog keeps its focus.
    if (startsFocused && !document.activeElement?.closest('[role=dialog], input, textarea')) {
      field.current?.focus()
    }
  }, [startsFocused])
  const modeId = taskMode?.id
  const shownMode = useRef(modeId)
  useEffect(() => {
    if (shownMode.current !== modeId) field.current?.focus()
    shownMode.current = modeId
  }, [modeId])

  const onPaste = (event: ClipboardEvent) => {
    const files = filesFromClipboard(event.clipboardData)
    if (files.length === 0 || isBusy) return
    event.preventDefault()
    attach(renameClipboardImages(files))
  }
  const slashActions = useMemo<readonly SlashMenuItem[]>(() => {
    const hint = t('composer.slash.openFilePicker')
    const name = 'add-files'
    return [{ id: name, label: name, name, hint, kind: 'action', run: chooseFiles }]
  }, [t, chooseFiles])

  return (
    <div className="composer" ref={composer}>
      <UsageNoticeBar taskId={taskId} />
      <div
        className={cx(
          'composer-frame composer-wrap',
          isDragging && 'is-dragging',
          isInFence && 'in-fence',
        )}
      >
        <AttachmentStrip attachments={attachments} onRemove={remove} />
        <AttachedNews key={draftKey} names={attachments.map(({ name = '' }) => name)} />
        <ComposerText
          ref={field}
          text={text}
          onText={(next) => {
            setText(next)
            noteTyping()
          }}
          onSend={sendNow}
          onPaste={onPaste}
          onInFence={setIsInFence}
          slashActions={slashActions}
          projectName={projectName}
          placeholder={props.placeholder ?? t('composer.placeholder')}
        />
        {error && (
          <p className="composer-error" role="alert">
            <Icon of="alert" size={14} />
            {error}
          </p>
        )}
        <div className="composer-tools">
          <AddContextMenu
            taskId={taskId}
            draftKey={draftKey}
            project={project}
            isBusy={isBusy}
            onPickFiles={chooseFiles}
            onError={setError}
            output={output}
            onOutput={setOutput}
          />
          {output && (
            <OutputChip
              onRemove={() => {
                setOutput(null)
                goOn()
              }}
            />
          )}
          {taskMode && <TaskModeChip mode={taskMode} onClear={props.onClearTaskMode} />}
          <span className="grow" />
          <ModelControls taskId={taskId} />
          <Dictation key={draftKey} handle={dictation} append={append} />
          <SendButton
            isStopping={isStreaming}
            isSending={isBusy}
            disabled={!sending.canSend}
            onSend={sendNow}
            onStop={stop}
          />
        </div>
        <FileDropOverlay active={isDragging} label={t('composer.dropFiles')} />
      </div>
      {taskId === undefined && <ProjectControl project={project} />}
      {chooser}
    </div>
  )
}

interface Draft {
  readonly draftKey: string
  readonly text: string
  readonly setText: ReturnType<typeof useComposerDraft>[1]
}

/** What is left to write once a message is on its way: people go on typing meanwhile. */
const restAfter = (sent: string, now: string): string =>
  now.startsWith(sent) ? now.slice(sent.length).trimStart() : now

function useSending(props: ComposerProps, { draftKey, text, setText }: Draft) {
  const t = useTexts('chat')
  const questionId = useQuestionId(props.taskId) ?? ''
  const { isLeaving: isBusy, output, ...failed } = useDraftSending(draftKey)
  const setError = useCallback(
    (reason: string) => changeSending(draftKey, { error: reason, questionId }),
    [draftKey, questionId],
  )
  const setOutput = useCallback(
    (next: ComposerOutput | null) => changeSending(draftKey, { output: next }),
    [draftKey],
  )
  const isSendable = (value: string): boolean =>
    props.canSend ? props.canSend(value) : value.trim() !== ''

  const send = async (value: string, as = output): Promise<void> => {
    if (!isSendable(value)) return
    if (sendingOf(draftKey).isLeaving) {
      changeSending(draftKey, { next: value })
      return
    }
    changeSending(draftKey, { isLeaving: true, next: '' })
    saveComposerDrafts()
    let next = ''
    try {
      const sent = await props.onSend(value.trim(), as ? { output: as } : {})
      if (sent !== KEEP_TEXT) {
        // Drawn at once: the next key would otherwise fall into the old text, and bring it back.
        flushSync(() => setText((now) => restAfter(value, now)))
        setOutput(null)
        next = restAfter(value, sendingOf(draftKey).next)
      }
      setError('')
    } catch (failure) {
      setError(messageOf(failure, t('composer.errors.send')))
      // Whoever has gone elsewhere takes it for sent.
      if (composerKey() !== keyNow(draftKey)) tellUnsent(failure)
    } finally {
      changeSending(draftKey, { isLeaving: false })
    }
    // Without a task, it would begin another one.
    if (props.taskId !== undefined && next !== '') await send(next, null)
  }
  const error = failed.questionId === questionId ? failed.error : ''
  return { send, canSend: isSendable(text), isBusy, error, setError, output, setOutput }
}

/** All ways to add files end here, and the one to take them back. */
function useAttaching(draftKey: string, setError: (error: string) => void, goOn: () => void) {
  const attachments = useSyncExternalStore(subscribeDraftAttachments, () =>
    composerAttachments(draftKey),
  )
  const attach = (files: readonly File[]): void => {
    if (files.length === 0) return
    setError('')
    attachFiles(draftKey, files)
    goOn()
  }
  const { chooser, chooseFiles } = useFileChooser(attach, { onCancel: goOn })
  const remove = useCallback(
    (id: string) => {
      removeAttachment(draftKey, id)
      // The button that was pressed goes with the file.
      goOn()
    },
    [draftKey, goOn],
  )
  return { attachments, attach, remove, chooser, chooseFiles }
}

/**
 * Applies each text that is put into the composer once. Typing into the field has to wait until the
 * page is drawn: while React draws, it would take the new text back, and the field's undo history.
 */
function usePrefill(apply: (prefill: ComposerPrefill) => void): void {
  const prefill = useStore(composerPrefill)
  const applied = useRef<number>(undefined)
  const run = useEffectEvent(apply)
  useEffect(() => {
    if (!prefill || prefill.bump === applied.current) return
    applied.current = prefill.bump
    queueMicrotask(() => run(prefill))
  }, [prefill])
}

function OutputChip({ onRemove }: { readonly onRemove: () => void }) {
  const t = useTexts('chat')
  return (
    <button
      type="button"
      className="composer-chip"
      aria-label={t('composer.docOutput.remove')}
      title={t('composer.docOutput.title')}
      onClick={onRemove}
    >
      <Icon of="doc" size={14} />
      <span className="cut">{t('composer.docOutput.chip')}</span>
      <Icon of="close" size={12} />
    </button>
  )
}

interface SendButtonProps {
  readonly isStopping: boolean
  readonly isSending: boolean
  readonly disabled: boolean
  readonly onSend: () => void
  readonly onStop: () => void
}

/** A message that leaves at once needs no word about it. */
const SENDING_SHOWS_AFTER_MS = 400

/** Not drawn again with each key. */
const SendButton = memo(function SendButton(props: SendButtonProps) {
  const t = useTexts('chat')
  const isSlow = useDelayedFlag(props.isSending, SENDING_SHOWS_AFTER_MS)
  if (isSlow && !props.isStopping) {
    return (
      <output className="send is-waiting" title={t('chatView.addon.sending')}>
        <Spinner />
        <span className="unseen">{t('chatView.addon.sending')}</span>
      </output>
    )
  }
  return props.isStopping ? (
    <IconButton
      of="square"
      label={t('composer.stop')}
      variant="default"
      size="sm"
      iconSize={10}
      className="send is-stop"
      onClick={props.onStop}
    />
  ) : (
    <IconButton
      of="arrowUp"
      label={t('composer.send')}
      variant="primary"
      size="sm"
      className="send"
      disabled={props.disabled || props.isSending}
      onClick={props.onSend}
    />
  )
})
