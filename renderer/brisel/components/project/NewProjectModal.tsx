import { useState } from 'react'
import { useKeptForm } from '../../../lib/drafts/use-kept-form'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { host } from '../../../platform/host'
import { FormField, Input, Textarea } from '../../../ui'
import { VEKKO_PROJECT_INSTRUCTIONS_PATH } from '../../api/projects'
import { useOrgMode } from '../../lib/feature-flags'
import type { ProjectRecord } from '../../lib/projects'
import { NEW_PROJECT_FORM } from '../../state/actions/project-instructions'
import type { DialogProps } from '../../state/dialogs'
import { FormDialog } from '../common/FormDialog'
import { createProjectFrom, FolderUnsupported, type ProjectDraft } from './create-project'
import { ProjectFiles } from './ProjectFiles'
import { ProjectLocation } from './ProjectLocation'
import './new-project.css'

const EMPTY: Omit<ProjectDraft, 'files'> = { name: '', instructions: '', folder: '' }
const WRITTEN_FIELDS = ['name', 'instructions'] as const

/** Makes a project, and answers it. */
export function NewProjectModal({ open, onClose }: DialogProps<ProjectRecord>) {
  const t = useTexts('projects')
  const { form, change, forget } = useKeptForm(NEW_PROJECT_FORM, () => EMPTY, WRITTEN_FIELDS)
  const [files, setFiles] = useState<readonly File[]>([])
  const { isBusy, error, setError, run } = useAct()
  const hasName = form.name.trim() !== ''
  const hasLocation = useOrgMode() ? host.isWeb : true

  const end = (project?: ProjectRecord) => {
    forget()
    onClose(project)
  }
  const submit = async () => {
    if (isBusy) return
    if (!hasName) return setError(t('newProjectModal.nameRequired'))
    await run(async () => {
      const project = await createProjectFrom({ ...form, files }).catch((failure: unknown) => {
        if (failure instanceof FolderUnsupported) change({ folder: '' })
        throw failure
      })
      end(project)
    }, t('newProjectModal.couldNotCreate'))
  }

  return (
    <FormDialog
      open={open}
      width="min(560px, 92vw)"
      maxHeight="min(680px, 88vh)"
      title={t('newProjectModal.title')}
      isBusy={isBusy}
      error={error}
      // A name is quickly typed again.
      unsaved={form.instructions.trim() !== '' || files.length > 0}
      cancelLabel={t('newProjectModal.cancel')}
      onClose={() => end()}
      submitLabel={t(isBusy ? 'newProjectModal.creating' : 'newProjectModal.create')}
      submitIcon="plus"
      canSubmit={hasName}
      onSubmit={submit}
    >
      <FormField label={t('newProjectModal.nameLabel')}>
        <Input
          placeholder="acme-engineering"
          spellCheck={false}
          autoCapitalize="off"
          autoCorrect="off"
          value={form.name}
          onChange={(name) => change({ name })}
          onKeyDown={(event) => {
            if (event.key === 'Enter') void submit()
          }}
        />
      </FormField>
      <FormField
        optional
        label={t('newProjectModal.instructionsLabel')}
        help={
          <>
            {t('newProjectModal.savedAs')} <code>{VEKKO_PROJECT_INSTRUCTIONS_PATH}</code>
          </>
        }
      >
        <Textarea
          className="new-project-instructions"
          rows={5}
          spellCheck={false}
          placeholder={t('newProjectModal.instructionsPlaceholder')}
          value={form.instructions}
          onChange={(instructions) => change({ instructions })}
        />
      </FormField>
      {hasLocation && !host.isMobileShell && (
        <ProjectLocation
          folder={form.folder}
          onChange={(folder) => change({ folder })}
          onError={setError}
        />
      )}
      <ProjectFiles files={files} onChange={setFiles} />
    </FormDialog>
  )
}
