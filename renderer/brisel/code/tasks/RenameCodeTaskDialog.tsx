/*
 * Asks for a new title of a coding task in a small dialog. The outer component holds the window
 * and gives the form a key, so that each opening starts with fresh state; the form holds the draft
 * and runs the rename. Closing after success is left to the owner, through the open prop.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { takeSendKey } from '../../../lib/page/send-key'
import { FormField, Input, Modal } from '../../../ui'
import { DialogForm } from '../../components/common/FormDialog'

interface RenameCodeTaskDialogProps {
  readonly open: boolean
  readonly title: string
  /**
   * While true, the dialog cannot be dismissed and a second rename is not started.
   */
  readonly busy: boolean
  readonly onClose: () => void
  /** Fails with words for the person. */
  readonly onRename: (title: string) => Promise<unknown>
}

export function RenameCodeTaskDialog(props: RenameCodeTaskDialogProps) {
  const { open, title, busy, onClose } = props
  // The key changes with open and title, which mounts the form anew. Without it, a draft or an
  // error from the last time would still be there.
  return (
    <Modal open={open} onClose={onClose} size="sm" dismissible={!busy}>
      <RenameForm key={`${open}\n${title}`} {...props} />
    </Modal>
  )
}

function RenameForm({ title, busy, onClose, onRename }: RenameCodeTaskDialogProps) {
  const t = useTexts('code')
  // The title is read just once, on mounting.
  const [name, setName] = useState(title)
  const { error, run } = useAct()
  const canRename = name.trim() !== ''
  const rename = () => {
    // The key handler comes here without passing the submit button, so the conditions are checked
    // again. A name of blanks is refused, and " Fix login " is sent as "Fix login".
    if (canRename && !busy) void run(() => onRename(name.trim()), t('renameTask.failed'))
  }
  return (
    <DialogForm
      title={t('renameTask.title')}
      isBusy={busy}
      cancelLabel={t('renameTask.cancel')}
      onClose={onClose}
      submitLabel={t('renameTask.rename')}
      canSubmit={canRename}
      onSubmit={rename}
    >
      <FormField label={t('renameTask.label')} error={error}>
        <Input
          value={name}
          onChange={setName}
          onFocus={(event) => event.target.select()}
          onKeyDown={(event) => {
            if (takeSendKey(event)) rename()
          }}
        />
      </FormField>
    </DialogForm>
  )
}
