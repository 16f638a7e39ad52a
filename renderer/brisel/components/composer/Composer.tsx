import {
  type ClipboardEvent,
  memo,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { getComposerDraft } from '../../../lib/drafts/composer-drafts'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { cx, Icon, IconButton } from '../../../ui'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { useComposerDraft } from '../chat/composer-draft'
import { AddContextMenu } from './AddContextMenu'
import { AttachmentStrip } from './attachments'
import {
  type ComposerOutput,
  type ComposerPrefill,
  type ComposerProps,
  KEEP_TEXT,
} from '../../lib/composer-types'
import { ComposerText, type ComposerTextHandle } from './ComposerText'
import { filesFromClipboard, renameClipboardImages } from './file-transfer'
import { ModelControls } from './ModelControls'
import { ProjectControl } from './ProjectControl'
import type { SlashMenuItem } from './slash-menu'
import { TaskModeChip } from './TaskModeChip'
import { useDraftState } from './use-draft-state'
import { useTypingSignal } from './use-typing-signal'
import { UsageNoticeBar } from './UsageNoticeBar'
import { FileDropOverlay, useFileDrop } from './useFileDrop'
import './composer.css'

export * from '../../lib/composer-types'

const NO_ATTACHMENTS: NonNullable<ComposerProps['attachments']> = []

/** Where messages are written. What happens with them is the caller's. */
export function Composer(props: ComposerProps) {
  const { disabled = false, onValueChange, prefill, taskMode, attachments = NO_ATTACHMENTS } = props
  const t = useTexts('chat')
  const draftKey = props.draftKey ?? props.conversationId ?? 'new'
  const [text, setText] = useComposerDraft(draftKey)
  const field = useRef<ComposerTextHandle>(null)
  const [isFocused, setIsFocused] = useState(false)
  const [isInFence, setIsInFence] = useState(false)
  const noteTyping = useTypingSignal(props.onTypingChange)
  const sending = useSending(props, { draftKey, text, setText })
  const { error, setError, output, setOutput } = sending
  const goOn = useCallback(() => field.current?.focus(), [])
  const { canAttach, attach, remove, picker, pickFiles } = useAttaching(props, setError, goOn)
  const isBusy = sending.isBusy
  const { isDragging, dropHandlers } = useFileDrop({
    onFiles: attach,
    disabled: disabled || isBusy || !canAttach,
  })

  const tellValue = useEffectEvent(() => onValueChange?.(text))
  useEffect(() => tellValue(), [text])
  usePrefill(prefill, (given) => {
    setError('')
    const next = given.append && text !== '' ? `${text}\n${given.text}` : given.text
    field.current?.replaceAll(next, given.select ?? [next.length, next.length])
    if (given.send) void sending.send(next)
  })
  const latest = useRef(() => {})
  useEffect(() => {
    // The draft, not the text of the last drawing: that is gone as soon as it is sent.
    latest.current = () => void sending.send(getComposerDraft(draftKey))
  })
  const sendNow = useCallback(() => latest.current(), [])
  const startsFocused = props.startsFocused ?? false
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
    if (files.length === 0 || disabled || isBusy || !canAttach) return
    event.preventDefault()
    void attach(renameClipboardImages(files))
  }
  const slashActions = useMemo<readonly SlashMenuItem[]>(() => {
    const hint = t('composer.slash.openFilePicker')
    const name = 'add-files'
    return canAttach ? [{ id: name, label: name, name, hint, kind: 'action', run: pickFiles }] : []
  }, [t, canAttach, pickFiles])

  return (
    <div className="composer" {...dropHandlers}>
      <UsageNoticeBar composer={props} />
      <div
        className={cx(
          'composer-frame composer-wrap',
          isFocused && 'is-focused',
          isDragging && 'is-dragging',
          isInFence && 'in-fence',
        )}
      >
        <AttachmentStrip attachments={attachments} onRemove={remove} />
        <ComposerText
          ref={field}
          text={text}
          onText={(next) => {
            setText(next)
            noteTyping()
          }}
          onSend={sendNow}
          onPaste={onPaste}
          onFocusChange={setIsFocused}
          onInFence={setIsInFence}
          slashActions={slashActions}
          projectName={props.project?.name}
          placeholder={props.placeholder ?? t('composer.placeholder')}
          disabled={disabled}
        />
        {error && (
          <p className="composer-error" role="alert">
            <Icon of="alert" size={14} />
            {error}
          </p>
        )}
        <div className="composer-tools">
          <AddContextMenu
            composer={props}
            isBusy={isBusy}
            onPickFiles={canAttach ? pickFiles : undefined}
            output={output}
            onOutput={setOutput}
            onError={setError}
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
          <ModelControls composer={props} />
          <SendButton
            isStopping={Boolean(props.streaming && props.onStop)}
            disabled={disabled || isBusy || !sending.canSend}
            onSend={sendNow}
            onStop={props.onStop}
          />
        </div>
        <FileDropOverlay active={isDragging} label={t('composer.dropFiles')} />
      </div>
      {!props.hideMeta && <ProjectControl composer={props} />}
      {picker}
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
  const [isBusy, setIsBusy] = useDraftState(draftKey, false)
  const [error, setError] = useDraftState(`${draftKey}\n${props.questionId ?? ''}`, '')
  const [output, setOutput] = useDraftState<ComposerOutput | null>(draftKey, null)
  const underWay = useRef(new Set<string>())
  const isSendable = (value: string): boolean =>
    props.canSend ? props.canSend(value) : value.trim() !== ''

  const deliver = (value: string): unknown => {
    const { onSend, sendsMeta, model } = props
    if (sendsMeta) {
      const meta = { harness: 'vekko', model: model?.id || MODEL_ROUTER_ID }
      return onSend(value, output ? { ...meta, output } : meta)
    }
    return output ? onSend(value, null, { output }) : onSend(value)
  }
  const send = async (value: string): Promise<void> => {
    if (props.disabled || !isSendable(value) || underWay.current.has(draftKey)) return
    underWay.current.add(draftKey)
    setIsBusy(true)
    try {
      if ((await deliver(value.trim())) !== KEEP_TEXT) {
        // Drawn at once: the next key would otherwise fall into the old text, and bring it back.
        flushSync(() => setText((now) => restAfter(value, now)))
        setOutput(null)
      }
      setError('')
    } catch (failure) {
      setError(messageOf(failure) || t('composer.errors.send'))
    } finally {
      underWay.current.delete(draftKey)
      setIsBusy(false)
    }
  }
  return { send, canSend: isSendable(text), isBusy, error, setError, output, setOutput }
}

/** All ways to add files end here, and the one to take them back. */
function useAttaching(
  { onAttachFiles, onRemoveAttachment }: ComposerProps,
  setError: (error: string) => void,
  goOn: () => void,
) {
  const t = useTexts('chat')
  const input = useRef<HTMLInputElement>(null)
  const attach = async (files: readonly File[]): Promise<void> => {
    if (!onAttachFiles || files.length === 0) return
    setError('')
    try {
      await onAttachFiles(files)
      goOn()
    } catch (failure) {
      setError(messageOf(failure) || t('composer.errors.attachFiles'))
    }
  }
  const picker = (
    <input
      ref={input}
      type="file"
      multiple
      hidden
      aria-hidden="true"
      tabIndex={-1}
      onChange={({ currentTarget }) => {
        const files = [...(currentTarget.files ?? [])]
        // The same file can be chosen again.
        currentTarget.value = ''
        void attach(files)
      }}
    />
  )
  const pickFiles = useCallback(() => {
    const chooser = input.current
    if (!chooser) return
    chooser.oncancel = goOn
    chooser.click()
  }, [goOn])
  const remove = useCallback(
    (id: string) => {
      onRemoveAttachment?.(id)
      // The button that was pressed goes with the file.
      goOn()
    },
    [onRemoveAttachment, goOn],
  )
  return {
    canAttach: onAttachFiles !== undefined,
    attach,
    remove: onRemoveAttachment && remove,
    picker,
    pickFiles,
  }
}

/**
 * Applies each prefill once. Typing into the field has to wait until the page is drawn: while React
 * draws, it would take the new text back, and the field's undo history with it.
 */
function usePrefill(
  prefill: ComposerPrefill | null | undefined,
  apply: (prefill: ComposerPrefill) => void,
): void {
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
      {t('composer.docOutput.chip')}
      <Icon of="close" size={12} />
    </button>
  )
}

interface SendButtonProps {
  readonly isStopping: boolean
  readonly disabled: boolean
  readonly onSend: () => void
  readonly onStop?: () => void
}

/** Not drawn again with each key. */
const SendButton = memo(function SendButton(props: SendButtonProps) {
  const t = useTexts('chat')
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
      disabled={props.disabled}
      onClick={props.onSend}
    />
  )
})
