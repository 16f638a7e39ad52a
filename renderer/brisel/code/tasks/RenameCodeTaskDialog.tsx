import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import {
  Button,
  FormField,
  Input,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  takeSendKey,
} from '../../../ui'

interface RenameCodeTaskDialogProps {
  readonly open: boolean
  readonly title: string
  readonly busy: boolean
  readonly onClose: () => void
  /** Fails with words for the person. */
  readonly onRename: (title: string) => Promise<unknown>
}

export function RenameCodeTaskDialog(props: RenameCodeTaskDialogProps) {
  const { open, title, busy, onClose } = props
  return (
    <Modal open={open} onClose={onClose} size="sm" dismissible={!busy}>
      <RenameForm key={`${open}\n${title}`} {...props} />
    </Modal>
  )
}

function RenameForm({ title, busy, onClose, onRename }: RenameCodeTaskDialogProps) {
  const t = useTexts('code')
  const [name, setName] = useState(title)
  const { error, run } = useAct()
  const canRename = !busy && name.trim() !== ''
  const rename = () => {
    if (canRename) void run(() => onRename(name.trim()), t('renameTask.failed'))
  }
  return (
    <>
      <ModalHeader title={t('renameTask.title')} onClose={onClose} />
      <ModalBody>
        <FormField label={t('renameTask.label')} error={error}>
          <Input
            value={name}
            disabled={busy}
            onChange={setName}
            onFocus={(event) => event.target.select()}
            onKeyDown={(event) => {
              if (takeSendKey(event)) rename()
            }}
          />
        </FormField>
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={busy} onClick={onClose}>
            {t('renameTask.cancel')}
          </Button>
        }
      >
        <Button variant="primary" disabled={!canRename} onClick={rename}>
          {t('renameTask.rename')}
        </Button>
      </ModalFooter>
    </>
  )
}
