/*
 * Holds the import dialog and swaps the form for the result once an import has succeeded. The busy
 * flag lives here because the form sets it and the modal reads it, so that the dialog can't be
 * dismissed while files are being copied.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Modal, ModalHeader } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import { projectDisplayName } from '../../lib/project-names'
import type { DialogProps } from '../../state/dialogs'
import { ownProjectNamed } from '../../lib/projects'
import { projects } from '../../state/store/projects'
import { SharePointImportForm } from './SharePointImportForm'
import { type ImportResult, SharePointImportResult } from './SharePointImportResult'

interface SharePointImportModalProps extends DialogProps {
  readonly projectName: string
  readonly connections: readonly SavedConnection[]
}

export function SharePointImportModal(props: SharePointImportModalProps) {
  const { open, onClose, projectName, connections } = props
  const t = useTexts('library')
  const [busy, setBusy] = useState(false)
  // Null shows the form. Only onImported sets it, so a failed import leaves the form in place with
  // its picks.
  const [result, setResult] = useState<ImportResult | null>(null)
  // Where no project is found under this name, the name itself serves as the label.
  const project = ownProjectNamed(projectName, useStore(projects))
  const projectLabel = project ? projectDisplayName(project) : projectName
  const close = () => onClose()
  return (
    <Modal open={open} onClose={close} size="md" dismissible={!busy}>
      <ModalHeader
        title={t('sharepoint.import.title')}
        subtitle={t('sharepoint.import.subtitle', { project: projectLabel })}
        onClose={close}
      />
      {result ? (
        <SharePointImportResult result={result} onDone={close} />
      ) : (
        <SharePointImportForm
          {...{ projectName, projectLabel, connections, busy, setBusy }}
          onClose={close}
          onImported={setResult}
        />
      )}
    </Modal>
  )
}
