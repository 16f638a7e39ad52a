/*
 * Offers what can be done with one changed file: stage, unstage, discard, or write a note to the
 * agent. Staging runs at once and discarding asks first through ConfirmRequest. A note is kept per
 * task and file, so it outlasts the closing of the row. If the task is occupied when the note is
 * sent, useSendWhenFree holds it back and sends it afterwards, provided it is still the same.
 */
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Button, cx, Icon, IconButton, isComposing, Kbd, Textarea } from '../../../../ui'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import { ConfirmRequest } from '../ConfirmRequest'
import { useKeptText } from '../kept'
import { actOnFile, type FileAction } from '../requests'
import { folderIdOf } from '../task-folders'
import { useCanChange, useIsOccupied } from '../use-can-change'
import './changes.css'

interface FileReviewProps {
  readonly taskId: string
  readonly file: CodeDiffFile
  /** Names the lines that are picked. Empty without any. */
  readonly selectionLabel: string
  readonly editsOriginal: boolean
  readonly onNote: (note: string) => Promise<unknown>
}

/**
 * A note that is sent while something is being done to the task waits for the end of that. Whoever has changed
 * it by then has thought better of it.
 */
function useSendWhenFree(taskId: string, note: string, send: () => void) {
  const isOccupied = useIsOccupied(taskId)
  const canSend = useCanChange(taskId)
  // Empty means that nothing waits. It is a ref because a change of it has nothing to redraw.
  const waiting = useRef('')
  // An effect event reads the note, canSend and send of the latest render, without making the
  // effect run again whenever one of them changes.
  const sendWaiting = useEffectEvent(() => {
    // If "rename it" waits and the box says "rename it now" by the end, nothing is sent.
    const isUnchanged = waiting.current !== '' && waiting.current === note
    // Emptied in either case, so one request to send leads to one sending at most. A note that may
    // not be sent now stops waiting, but its text stays in the box.
    waiting.current = ''
    if (isUnchanged && canSend) send()
  })
  // Also runs on mounting, where nothing waits yet and so nothing is sent.
  useEffect(() => {
    if (!isOccupied) sendWaiting()
  }, [isOccupied])
  // An occupied task counts as free here, because a note can be handed over and wait.
  return {
    isFree: canSend || isOccupied,
    send: () => {
      // Sending again while the task is occupied replaces the waiting text with the present one.
      if (isOccupied) waiting.current = note
      else send()
    },
  }
}

/** What can be done with the changes of a file. */
export function FileReview(props: FileReviewProps) {
  const { taskId, file, selectionLabel, editsOriginal, onNote } = props
  const t = useTexts('code')
  const tArtifacts = useTexts('artifacts')
  // The folder id keeps notes apart for files with the same path in different folders.
  const [note, setNote] = useKeptText(taskId, `note:${folderIdOf(file)}/${file.path}`)
  // A note left from earlier opens the box at once, so it is not forgotten behind the button.
  const [isWriting, setIsWriting] = useState(note !== '')
  const [isDiscarding, setIsDiscarding] = useState(false)
  const { isBusy, run } = useAct()
  const isLocked = !useCanChange(taskId) || isBusy
  const noteButton = useRef<HTMLButtonElement>(null)
  const act = (action: FileAction) => run(() => actOnFile(taskId, file, action), '')
  // A file can be both staged and unstaged. It is then called staged, but both buttons appear,
  // since they test the two flags separately. With neither flag it is committed, and there is no
  // discard button.
  const state = file.staged ? 'staged' : file.unstaged ? 'unstaged' : 'committed'
  // Closing keeps the text for the next opening. The focus goes back to the button, because the
  // text box that had it disappears.
  const closeNote = () => {
    setIsWriting(false)
    noteButton.current?.focus()
  }
  const send = async () => {
    // After a failure the box stays open with its text, ready for another try.
    if (!(await run(() => onNote(note.trim()), ''))) return
    setNote('')
    setIsWriting(false)
  }
  // A closed box counts as an empty note, so cancelling also stops a waiting one, unless the box
  // is opened again with the same text before the task is free.
  const sending = useSendWhenFree(taskId, isWriting ? note : '', () => void send())
  // The discard message speaks of deleting only where is_committed is exactly false; a missing
  // value gets the ordinary words. The dialog calls actOnFile directly and not through act,
  // because ConfirmRequest does its own running and shows the failure itself.
  return (
    <>
      <div className="file-tools">
        <span className={cx('file-state', selectionLabel && 'is-picked')}>
          {selectionLabel || t(`fileReview.${state}`)}
        </span>
        {file.unstaged && (
          <Button variant="subtle" size="sm" disabled={isLocked} onClick={() => void act('stage')}>
            {t('fileReview.stage')}
          </Button>
        )}
        {file.staged && (
          <Button
            variant="subtle"
            size="sm"
            disabled={isLocked}
            onClick={() => void act('unstage')}
          >
            {t('fileReview.unstage')}
          </Button>
        )}
        <Button
          ref={noteButton}
          variant="subtle"
          size="sm"
          aria-expanded={isWriting}
          onClick={() => setIsWriting(!isWriting)}
        >
          <Icon of="code" size={14} />
          {t('fileReview.askCodex')}
        </Button>
        {state !== 'committed' && (
          <IconButton
            of="trash"
            size="sm"
            className="file-discard"
            label={t('fileReview.discardAriaLabel', { path: file.path })}
            disabled={isLocked}
            onClick={() => setIsDiscarding(true)}
          />
        )}
      </div>
      {isWriting && (
        <NoteBox
          path={file.path}
          note={note}
          isFree={sending.isFree}
          isBusy={isBusy}
          onChange={setNote}
          onSend={sending.send}
          onCancel={closeNote}
        />
      )}
      <ConfirmRequest
        taskId={taskId}
        open={isDiscarding}
        destructive
        title={t('fileReview.discardConfirm.title')}
        message={
          file.is_committed === false
            ? tArtifacts('viewer.deleteMessage', { title: file.path })
            : t(`fileReview.discardConfirm.${editsOriginal ? 'messageInPlace' : 'message'}`, {
                path: file.path,
              })
        }
        confirmLabel={t('fileReview.discardConfirm.confirm')}
        onConfirm={() => actOnFile(taskId, file, 'discard')}
        onClose={() => setIsDiscarding(false)}
      />
    </>
  )
}

interface NoteBoxProps {
  readonly path: string
  readonly note: string
  /** The agent would take it now, or in a moment. */
  readonly isFree: boolean
  readonly isBusy: boolean
  readonly onChange: (note: string) => void
  readonly onSend: () => void
  readonly onCancel: () => void
}

function NoteBox({ path, note, isFree, isBusy, onChange, onSend, onCancel }: NoteBoxProps) {
  const t = useTexts('code')
  // Holds for the button and the keys alike. A note of spaces only counts as empty.
  const canSend = isFree && !isBusy && note.trim() !== ''
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes characters, Enter and Escape belong to it and must not send
    // or close.
    if (isComposing(event)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      onCancel()
    }
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      // A held key repeats its event, and only the first press may send. Enter alone still makes a
      // new line.
      if (canSend && !event.repeat) onSend()
    }
  }
  return (
    <div className="note-box">
      <Textarea
        rows={3}
        // The person has just asked to write here.
        // oxlint-disable-next-line jsx-a11y/no-autofocus
        autoFocus
        aria-label={t('fileReview.noteAriaLabel', { path })}
        placeholder={t('fileReview.notePlaceholder')}
        disabled={isBusy}
        value={note}
        onChange={onChange}
        onKeyDown={onKeyDown}
      />
      <div>
        <Kbd>Ctrl/⌘</Kbd>
        <Kbd>↵</Kbd>
        {t('fileReview.toSend')}
        <Button variant="subtle" size="sm" disabled={isBusy} onClick={onCancel}>
          {t('fileReview.cancel')}
        </Button>
        <Button variant="primary" size="sm" disabled={!canSend} busy={isBusy} onClick={onSend}>
          {t('fileReview.sendToCodex')}
        </Button>
      </div>
    </div>
  )
}
