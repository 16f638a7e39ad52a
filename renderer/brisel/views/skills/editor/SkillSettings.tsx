import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { FormField, Icon, Select } from '../../../../ui'
import { SkillSharingSelect } from '../../../components/skills/SkillSharingSelect'
import { projectDisplayName } from '../../../lib/project-names'
import { projects } from '../../../state/store/projects'
import type { SkillForm } from './save-skill'

const ALL_PROJECTS_VALUE = '__all_projects__'

interface SkillSettingsProps {
  readonly form: SkillForm
  readonly change: (part: Partial<SkillForm>) => void
  readonly offersSharing: boolean
  readonly isNew: boolean
  readonly disabled: boolean
}

/** Where a skill counts, and who has it. */
export function SkillSettings(props: SkillSettingsProps) {
  const { form, change, disabled } = props
  const t = useTexts('library')
  const p = useTexts('projects')
  const own = useStore(projects).filter(({ shared }) => !shared)
  // A project that is gone stays chosen until somebody chooses another.
  const isUnknown = form.project !== '' && own.every(({ name }) => name !== form.project)
  const listed = isUnknown ? [{ name: form.project }, ...own] : own
  return (
    <aside className="skill-settings" aria-label={t('skillModal.settings')}>
      <FormField label={t('skillDetail.project')}>
        <Select
          disabled={disabled}
          value={form.project || ALL_PROJECTS_VALUE}
          leading={<Icon of={form.project ? 'folder' : 'globe'} />}
          options={[
            { value: ALL_PROJECTS_VALUE, label: t('skillDetail.allProjects') },
            { separator: true },
            ...listed.map((project) => ({
              value: project.name,
              label: projectDisplayName(project),
            })),
          ]}
          onValueChange={(next) => change({ project: next === ALL_PROJECTS_VALUE ? '' : next })}
        />
      </FormField>
      {props.offersSharing && (
        <FormField
          label={p('messages.skillSharing.label')}
          help={props.isNew && p('messages.skillSharing.createHint')}
        >
          <SkillSharingSelect
            disabled={disabled}
            value={form.sharing}
            onChange={(sharing) => change({ sharing })}
          />
        </FormField>
      )}
    </aside>
  )
}
