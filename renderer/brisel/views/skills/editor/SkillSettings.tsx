/*
 * The side column of the skill editor: the project that the skill is for, and who has it. It holds
 * no state of its own; each choice goes back through change into the form, and setIsPending tells
 * the dialog whether the audience is still incomplete. What the lower half shows depends on the
 * sharing offer that the dialog worked out.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { FormField, Icon, Select } from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { AudienceList } from '../../../components/sharing/RecipientList'
import { SkillSharingSelect } from '../../../components/skills/SkillSharingSelect'
import { projectDisplayName } from '../../../lib/project-names'
import { skillCanEdit } from '../../../lib/sharing/skill-access'
import { projects } from '../../../state/store/projects'
import { useSkillSharing } from '../sharing/skill-sharing'
import { SkillAudiencePicker } from '../sharing/SkillAudiencePicker'
import type { SharingOffer, SkillForm } from './save-skill'
import './skill-editor.css'

/**
 * Stands for the form's empty project inside the Select. It is put in when the value is shown and
 * turned back into '' when it is chosen, so it never reaches the form.
 */
const ALL_PROJECTS_VALUE = '__all_projects__'

interface SkillSettingsProps {
  readonly skill: SkillRecord | null
  readonly form: SkillForm
  readonly change: (part: Partial<SkillForm>) => void
  readonly offers: SharingOffer
  /** While people are to be chosen, and nobody is yet. */
  readonly setIsPending: (isPending: boolean) => void
}

/** Where a skill counts, and who has it. */
export function SkillSettings(props: SkillSettingsProps) {
  const { form, change } = props
  const t = useTexts('library')
  // Shared projects are left out of the choice.
  const own = useStore(projects).filter(({ shared }) => !shared)
  // A project that is gone stays chosen until somebody chooses another.
  const isUnknown = form.project !== '' && own.every(({ name }) => name !== form.project)
  // The unknown project goes first, known by its name alone. With 'Bakery' chosen and only
  // 'Garden' left, the list reads 'Bakery', 'Garden'; without this the Select would hold a value
  // that has no option.
  const listed = isUnknown ? [{ name: form.project }, ...own] : own
  return (
    <aside className="skill-settings" aria-label={t('skillModal.settings')}>
      <FormField label={t('skillDetail.project')}>
        <Select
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
      <Audience {...props} />
    </aside>
  )
}

/**
 * Has four outcomes: the simple select, the audience picker, a read-only list of the audience, or
 * nothing at all.
 */
function Audience({ skill, form, change, offers, setIsPending }: SkillSettingsProps) {
  const t = useTexts('library')
  const p = useTexts('projects')
  const { capabilities, teams, orgName } = useSkillSharing()
  const label = p('messages.skillSharing.label')
  if (offers === 'everyone') {
    // The hint is about creating, so an existing skill gets no help text.
    const help = !skill && p('messages.skillSharing.createHint')
    return (
      <FormField label={label} help={help}>
        <SkillSharingSelect value={form.sharing} onChange={(sharing) => change({ sharing })} />
      </FormField>
    )
  }
  // Without an organisation the only offers are 'everyone' and 'nothing', so what arrives here is
  // 'nothing' and there is no audience to show.
  if (!capabilities.enabled) return null
  return (
    <div className="skill-audience">
      <span className="field-label">{label}</span>
      {offers === 'audience' ? (
        <SkillAudiencePicker
          value={form.access}
          canEdit={!skill || skillCanEdit(skill)}
          onChange={(access, isPending) => {
            // The access goes into the form even while the choice is incomplete, so the picker can
            // show it. The pending flag is what keeps the dialog from submitting it.
            change({ access })
            setIsPending(isPending)
          }}
        />
      ) : (
        <>
          <AudienceList
            orgAllowed={form.access.orgAllowed}
            teamIds={form.access.allowedTeamIds}
            userIds={form.access.allowedUserIds}
            orgName={orgName}
            teams={teams}
            label={label}
          />
          {form.access.alwaysOn && <p>{p('messages.orgSharing.alwaysOnBadgeHint')}</p>}
          <p className="field-help">{t('skillModal.ownerOnlyHint')}</p>
        </>
      )}
    </div>
  )
}
