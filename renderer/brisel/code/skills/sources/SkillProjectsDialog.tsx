/*
 * Lets a person tick the projects that get one skill, and saves the ticks as assignments for the
 * skill's source. The ticks stay in local state until the form is submitted. Submitting reads the
 * library anew, works out the assignments, sends them, reloads the projects and then closes the
 * dialog with true. A failure keeps it open with the error, and cancelling closes it without a
 * value.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Checkbox } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { SkillLibraryItem } from '../../../api/coding/records/skills'
import { FormDialog } from '../../../components/common/FormDialog'
import type { DialogProps } from '../../../state/dialogs'
import { loadCodeProjects, useKnownProjects } from '../../data/use-code-projects'
import { projectAssignments } from '../skill-groups'
import '../../projects/settings/project-settings.css'

interface SkillProjectsDialogProps extends DialogProps<boolean> {
  readonly item: SkillLibraryItem
}

/** Which projects receive a skill of the team. It is closed with whether that was saved. */
export function SkillProjectsDialog({ open, onClose, item }: SkillProjectsDialogProps) {
  const t = useTexts('code')
  const { projects } = useKnownProjects()
  // The item only seeds the ticks at mount; another item passed to a mounted dialog would not
  // reset them.
  const [chosen, setChosen] = useState(item.enabled_project_ids)
  const { isBusy, error, run } = useAct()
  const assign = async () => {
    // Projects may have changed their skills since the list was read.
    const { items } = await codingApi.skillLibrary()
    // Built from the freshly read items and not from the list behind the dialog, which may be out
    // of date by now.
    const assignments = projectAssignments(item, chosen, items)
    // This early end is no failure: it resolves with undefined like the full path, so the dialog
    // closes as saved although nothing was sent.
    if (!item.source_id || assignments.length === 0) return
    await codingApi.setSkillSourceProjects(item.source_id, assignments)
    // Awaited within the act, so the dialog closes only after the reload has settled.
    await loadCodeProjects()
  }
  const save = async () => {
    if (await run(assign, t('skills.errors.updateProjects'))) onClose(true)
  }
  return (
    <FormDialog
      open={open}
      size="sm"
      title={item.name || t('skills.projects.title')}
      subtitle={t('skills.projects.subtitle')}
      isBusy={isBusy}
      error={error}
      cancelLabel={t('skills.cancel')}
      onClose={() => onClose()}
      submitLabel={t(isBusy ? 'skills.saving' : 'skills.save')}
      canSubmit={projects.length > 0}
      onSubmit={save}
    >
      {projects.length === 0 ? (
        <p>{t('skills.projects.empty')}</p>
      ) : (
        <ul className="setup-choices is-tight">
          {projects.map(({ id, name, resources }) => (
            <li key={id}>
              <Checkbox
                aria-label={name}
                checked={chosen.includes(id)}
                onCheckedChange={(isOn) =>
                  setChosen(isOn ? [...chosen, id] : chosen.filter((one) => one !== id))
                }
              />
              <b className="cut grow">{name}</b>
              <span className="setup-choice-note">
                {t('projects.resourceCount', { count: resources.length })}
              </span>
            </li>
          ))}
        </ul>
      )}
    </FormDialog>
  )
}
