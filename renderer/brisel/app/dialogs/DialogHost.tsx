/*
 * Draws each entry of the shownDialogs store, either as a confirmation or as the part that it
 * brings along. The id serves as key, so a dialog keeps its busy and error state when others come
 * or go.
 */
import { useState } from 'react'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { ConfirmModal } from '../../components/shell/ConfirmModal'
import { shownDialogs, type DialogProps, type Question } from '../../state/dialogs'

/** Draws what was asked for by `confirm` and `openDialog`, one above the other. */
export function DialogHost() {
  return useStore(shownDialogs).map((shown) => {
    const { id, open, close } = shown
    return shown.kind === 'question' ? (
      <QuestionDialog key={id} open={open} onClose={close} question={shown.question} />
    ) : (
      <shown.Part key={id} open={open} onClose={close} />
    )
  })
}

interface QuestionDialogProps extends DialogProps<boolean> {
  readonly question: Question
}

function QuestionDialog({ open, onClose, question }: QuestionDialogProps) {
  const { act, failedText, ...words } = question
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const confirm = async () => {
    // Without an action, confirming is the whole answer.
    if (!act) return onClose(true)
    setIsBusy(true)
    setError(null)
    try {
      await act()
      onClose(true)
    } catch (failure) {
      // The dialog is not closed here, so whoever asked is still waiting and the person can try
      // again or cancel. The next try clears the error first.
      setError(messageOf(failure, failedText))
    } finally {
      setIsBusy(false)
    }
  }
  return (
    <ConfirmModal
      {...words}
      open={open}
      busy={isBusy}
      error={error}
      onConfirm={() => void confirm()}
      onClose={() => onClose(false)}
    />
  )
}
