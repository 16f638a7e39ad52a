/*
 * A dialog that sends one skill file to the server and reports the outcome in a toast. DropZone
 * takes the file, by dropping or by choosing, and hands it up to SkillUploadDialog, which holds it
 * together with the sharing choice. The submit handler only exists once there is a file. A success
 * closes the dialog, while a failure leaves it open with the file still chosen.
 */
import { useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { formatTenths, useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, cx, FormField, Icon } from '../../../../ui'
import { uploadSkillFile } from '../../../api/skills'
import { loadSkillCatalogue, useSkillCatalogue } from '../../../state/data/skill-catalogue'
import { FormDialog } from '../../../components/common/FormDialog'
import { useFileChooser } from '../../../components/common/use-file-chooser'
import { useFileDrop } from '../../../components/common/use-file-drop'
import {
  SkillSharingSelect,
  type SkillSharing,
} from '../../../components/skills/SkillSharingSelect'
import type { DialogProps } from '../../../state/dialogs'
import { notify } from '../../../state/store/toasts'
import './skill-editor.css'

/** Takes a skill from a file. The server reads it, and says what is wrong with it. */
export function SkillUploadDialog({ open, onClose }: DialogProps) {
  const t = useTexts('library')
  const p = useTexts('projects')
  const { canShare } = useSkillCatalogue()
  const [file, setFile] = useState<File | null>(null)
  // Starts as private, so sharing takes a deliberate choice.
  const [sharing, setSharing] = useState<SkillSharing>('private')
  const [isBusy, setIsBusy] = useState(false)
  const upload = async () => {
    if (!file || isBusy) return
    setIsBusy(true)
    const isShared = sharing === 'everyone'
    try {
      // The shared flag is left out altogether when the person cannot share, instead of being sent
      // as false.
      const saved = await uploadSkillFile(file, canShare ? { shared: isShared } : {})
      // Not awaited: the toast and the closing do not wait for the list to load.
      void loadSkillCatalogue({ afterCurrent: true })
      // The name comes from the server's answer, since it read the file. The file's own name fills
      // in when the answer has no usable label.
      const name = textOf(saved['label']) || file.name
      const told = canShare && isShared ? 'skills.toast.savedSharedEveryone' : 'skills.toast.saved'
      notify({ type: 'success', title: t(told, { name }) })
      onClose()
    } catch (error) {
      // The server's own message is preferred, as it can say what is wrong with the file; the
      // general text is the fallback.
      notify({ type: 'danger', title: messageOf(error, t('skills.upload.failed')) })
    }
    // Reached after success and failure alike, so that the button works again for another try.
    setIsBusy(false)
  }
  return (
    <FormDialog
      open={open}
      width="min(549px, 92vw)"
      title={t('skills.upload.title')}
      subtitle={t('skills.upload.subtitle')}
      isBusy={isBusy}
      cancelLabel={t('skillModal.cancel')}
      onClose={() => onClose()}
      submitLabel={t(isBusy ? 'skills.upload.uploading' : 'skills.upload.upload')}
      submitIcon="upload"
      onSubmit={file ? upload : undefined}
    >
      <div>
        <DropZone file={file} onChange={setFile} />
        <h3 className="skill-needs-title">{t('skills.upload.requirements')}</h3>
        <ul className="skill-needs">
          <li>{t('skills.upload.requirementMd')}</li>
          <li>{t('skills.upload.requirementZip')}</li>
        </ul>
        {canShare && (
          <FormField
            label={p('messages.skillSharing.label')}
            help={p('messages.skillSharing.createHint')}
          >
            <SkillSharingSelect value={sharing} onChange={setSharing} />
          </FormField>
        )}
      </div>
    </FormDialog>
  )
}

interface DropZoneProps {
  readonly file: File | null
  readonly onChange: (file: File | null) => void
}

/**
 * The size is divided by this before it is formatted: a file of 1536 bytes gives 1.5.
 */
const BYTES_PER_KB = 1024

/**
 * An empty zone is one large button that opens the chooser. With a file it shows name, size and a
 * button to remove it, and dropping another file replaces the first.
 */
function DropZone({ file, onChange }: DropZoneProps) {
  const t = useTexts('library')
  // Only the first of several files counts. An empty list changes nothing, so a file that was
  // taken before stays.
  const take = ([first]: readonly File[]) => first && onChange(first)
  const { isDragging, dropHandlers } = useFileDrop({ onFiles: take })
  // These endings are given to the chooser alone; useFileDrop gets no such list, and the server's
  // answer decides about a dropped file.
  const { chooser, chooseFiles } = useFileChooser(take, {
    accept: '.md,.skill,.zip',
    multiple: false,
  })
  return (
    <div className={cx('skill-drop', (file || isDragging) && 'is-taken')} {...dropHandlers}>
      {file ? (
        <>
          <Icon of="doc" />
          <b className="cut">{file.name}</b>
          <span>{t('skills.upload.sizeKb', { size: formatTenths(file.size / BYTES_PER_KB) })}</span>
          <Button variant="subtle" size="sm" onClick={() => onChange(null)}>
            {t('recipients.removeTooltip')}
          </Button>
        </>
      ) : (
        <button type="button" onClick={chooseFiles}>
          <Icon of="upload" />
          {t('skills.upload.dropHint')}
        </button>
      )}
      {chooser}
    </div>
  )
}
