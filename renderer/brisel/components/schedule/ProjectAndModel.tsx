/*
 * Two controlled fields of the schedule dialog, one for the project and one for the model. Both
 * read their value from the form and report a pick as a partial change, so the form's owner stays
 * the only holder of state. Each also makes sure that the current value has an option, even when
 * the list of projects or models lacks it.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { FormField, Select } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import { useOfferedModels } from '../../state/data/models'
import { refreshModels, settings } from '../../state/data/settings'
import { buildModelPickerOptions } from '../model-picker/model-picker-options'
import { ModelPicker } from '../model-picker/ModelPicker'
import {
  chosenProject,
  DEFAULT_MODEL,
  NO_PROJECT,
  type ScheduleContext,
  type ScheduleForm,
} from './schedule-form'

interface ChoiceProps {
  readonly form: ScheduleForm
  readonly onChange: (change: Partial<ScheduleForm>) => void
}

interface ProjectChoiceProps extends ChoiceProps {
  readonly context: ScheduleContext
}

export function ProjectChoice({ form, context, onChange }: ProjectChoiceProps) {
  const t = useTexts('projects')
  const label = t('scheduleTaskModal.project')
  const { edited, projects } = context
  const chosen = chosenProject(form, context)
  // The schedule may sit in a project that is not among the runnable ones, say 'gone' while the
  // list has p1 and p2. It then gets an option of its own, labelled with the name on the schedule
  // or a dash.
  const isUnlisted = chosen !== NO_PROJECT && !projects.some(({ id }) => id === chosen)
  return (
    <FormField label={label}>
      <Select
        ariaLabel={label}
        value={chosen}
        options={[
          { value: NO_PROJECT, label: t('scheduleCommon.noProject') },
          { separator: true },
          isUnlisted && { value: chosen, label: edited?.project || '—' },
          ...projects.map((project) => ({
            value: project.id,
            label: projectDisplayName(project),
          })),
        ]}
        onValueChange={(project) => onChange({ project })}
      />
    </FormField>
  )
}

export function ScheduleModelChoice({ form, onChange }: ChoiceProps) {
  const t = useTexts('projects')
  const label = t('scheduleTaskModal.model')
  const known = useStore(settings)
  const offered = useOfferedModels()
  const { model } = form
  const options = useMemo(() => {
    // A model that is not offered is put in front, with its id as its name. The default needs no
    // such entry, since it is pinned on top below.
    const isListed = model === DEFAULT_MODEL || offered.some(({ id }) => id === model)
    return buildModelPickerOptions(
      isListed ? offered : [{ id: model, name: model }, ...offered],
      known,
    )
  }, [model, offered, known])
  return (
    <FormField label={label}>
      <ModelPicker
        variant="field"
        ariaLabel={label}
        options={[
          { value: DEFAULT_MODEL, label: t('scheduleTaskModal.accountDefault'), pin: 'top' },
          ...options,
        ]}
        value={model}
        onValueChange={(next) => {
          // An empty pick is dropped, so the form keeps the model it had.
          if (next) onChange({ model: next })
        }}
        onOpenChange={(isOpen) => {
          // Not awaited: the picker opens with the models known so far.
          if (isOpen) void refreshModels()
        }}
      />
    </FormField>
  )
}
