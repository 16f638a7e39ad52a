/*
 * Puts a question from one of the agent's pages into a modal and passes the person's answer to
 * onClose.
 */
import type { BrowserDialog, BrowserDialogAnswer } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { Modal } from '../../../ui'
import type { DialogProps } from '../../state/dialogs'
import { PageDialog } from '../../views/browser/PageDialog'

interface PageQuestionProps extends DialogProps<BrowserDialogAnswer> {
  readonly dialog: BrowserDialog
}

/** What a page of the agent asks, above the app that it lies in. */
export function PageQuestion({ dialog, open, onClose }: PageQuestionProps) {
  const t = useTexts('chat')
  // Closing the modal itself passes no answer, and nothing the modal may hand over is mistaken for
  // one. AppDialogs sends a refusal where there is no answer.
  return (
    <Modal
      open={open}
      onClose={() => onClose()}
      size="sm"
      width="min(420px, 92vw)"
      ariaLabel={t('browser.dialog.untitled')}
    >
      <div className="page-question">
        <PageDialog dialog={dialog} onAnswer={onClose} />
      </div>
    </Modal>
  )
}
