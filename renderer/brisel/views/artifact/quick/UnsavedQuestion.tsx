import { useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import { useSession } from '../session'
import '../../../components/quick-edit/quick.css'

interface UnsavedQuestionProps {
  readonly onSend: () => void
  readonly onCancel: () => void
}

/** A request would leave behind what the person has typed into the artifact. */
export function UnsavedQuestion({ onSend, onCancel }: UnsavedQuestionProps) {
  const t = useTexts('artifacts')
  const { workspace } = useSession()
  const [isSaving, setIsSaving] = useState(false)
  const [hasFailed, setHasFailed] = useState(false)
  const title = t('quickEdit.unsavedConfirm.title')
  const save = async () => {
    setIsSaving(true)
    const isSaved = (await workspace.save()) !== null
    setIsSaving(false)
    if (isSaved) onSend()
    else setHasFailed(true)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    if (!isSaving) onCancel()
  }
  return (
    // Its buttons hear the keys; it only leads them to one answer.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <div className="quick-unsaved" role="alertdialog" aria-label={title} onKeyDown={onKeyDown}>
      <p>{hasFailed ? t('quickEdit.unsavedConfirm.saveFailed') : title}</p>
      <div className="quick-unsaved-actions">
        <Button variant="subtle" size="sm" disabled={isSaving} onClick={onCancel}>
          {t('quickEdit.unsavedConfirm.cancel')}
        </Button>
        <Button
          size="sm"
          disabled={isSaving}
          onClick={() => {
            workspace.discard()
            onSend()
          }}
        >
          {t('quickEdit.unsavedConfirm.discard')}
        </Button>
        <Button
          variant="primary"
          size="sm"
          busy={isSaving}
          // Once: whoever goes back to the page writes on there, with the question open.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          onClick={() => void save()}
        >
          {t('quickEdit.unsavedConfirm.save')}
        </Button>
      </div>
    </div>
  )
}
