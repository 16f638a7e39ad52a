/*
 * Puts together the dialog in which a project is made or changed. What is typed lives in
 * `useProjectForm`; the sections show its values and report back through `change` or the callbacks
 * for resources. Beside it, hooks bring in the computers, the skills and the models, and each is
 * told whether the dialog is open. Saving goes through the form hook, and the dialog closes only
 * if that succeeds. A new project gets a shorter form, without connected tools, skills or a
 * playbook.
 */
import { useId, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { useStore } from '../../../../lib/store'
import { cx, FormField, Input } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject } from '../../../api/coding/records/projects'
import { FormDialog } from '../../../components/common/FormDialog'
import { savedConnections } from '../../../state/data/connections'
import { useCodeSkillLibrary } from '../../composer/palette/use-skill-library'
import { useLoad } from '../../../components/common/use-load'
import { ProjectResourcesEditor } from '../resources/ProjectResourcesEditor'
import { ProjectConnectedTools } from './ProjectConnectedTools'
import { ProjectSkillsPicker } from './ProjectSkillsPicker'
import { connectionKey, offeredConnections } from './project-form'
import { EnvironmentFields, TaskDefaults } from './TaskDefaults'
import { TeamSetup } from './TeamSetup'
import { useProjectForm } from './use-project-form'
import { useProjectModels } from './use-project-models'
import './project-settings.css'

interface ProjectSettingsDialogProps {
  /**
   * The loads depend on this alone, not on `isSuspended`, so looking something up elsewhere hides
   * the dialog without switching them off.
   */
  readonly open: boolean
  /** The person looks something up elsewhere, and goes on here afterwards. */
  readonly isSuspended: boolean
  /** Null for a new one. */
  readonly project: CodeProject | null
  readonly onClose: () => void
  /**
   * Without it the section of connected tools is left out altogether.
   */
  readonly onOpenConnectors?: () => void
  readonly onOpenSkills?: () => void
}

/**
 * Stands for a project that has no id yet, as null already means that the dialog is closed.
 */
const NEW_PROJECT = 'new'

/** Makes a project or changes one. It keeps what was typed for as long as it is mounted. */
export function ProjectSettingsDialog(props: ProjectSettingsDialogProps) {
  const { open, isSuspended, project, onClose, onOpenConnectors, onOpenSkills } = props
  const t = useTexts('code')
  const settings = useProjectForm(project)
  const { form, change, isSaving, setError } = settings
  const isNew = project === null
  const facts = useProjectFacts(project, open)
  const library = useCodeSkillLibrary(null, open)
  const models = useProjectModels(form, project?.default_model, open)
  // Until the store has a list, the sections work with an empty one.
  const known = useStore(savedConnections) ?? []
  // The repository picker gets `known` as it is. The section of connected tools lists `offered`,
  // and saving gets the same list, so both go by the same accounts.
  const offered = offeredConnections(known, project)

  const save = async () => {
    // Model and effort come from `models`, not straight from the form.
    const agent = { model: models.model, effort: models.savedEffort }
    // If saving didn't work, all ends here: the dialog stays open with what was typed, and the
    // skills are not loaded again.
    if (!(await settings.save(offered, agent))) return
    // The library tells which projects use a skill.
    library.reload()
    onClose()
  }
  // Submitting needs a name that isn't blank and at least one resource. An error of the form hides
  // one of the facts, as there is room for a single message. The required accounts are made from
  // the resources on every drawing, so removing a repository also unlocks its account; resources
  // without a connector add nothing to them.
  return (
    <FormDialog
      open={open && !isSuspended}
      width={isNew ? 'min(560px, 92vw)' : 'min(760px, 92vw)'}
      maxHeight="min(720px, 88vh)"
      title={t(isNew ? 'projectSettings.newTitle' : 'projectSettings.title')}
      subtitle={!isNew && t('projectSettings.subtitle')}
      isBusy={isSaving}
      error={settings.error || facts.error}
      cancelLabel={t('projectSettings.cancel')}
      onClose={onClose}
      submitLabel={
        isNew
          ? t(isSaving ? 'projectSettings.creating' : 'projectSettings.create')
          : t(isSaving ? 'projectSettings.saving' : 'projectSettings.save')
      }
      submitIcon={isNew ? 'plus' : undefined}
      canSubmit={form.name.trim() !== '' && form.resources.length > 0}
      onSubmit={save}
    >
      <div className={cx('project-settings', isNew && 'is-new')}>
        <NameField isNew={isNew} name={form.name} onChange={(name) => change({ name })} />
        <Setup title={t('projectResources.title')}>
          <ProjectResourcesEditor
            resources={form.resources}
            computers={facts.computers}
            availability={facts.availability}
            commandDrafts={form.commandDrafts}
            connections={known}
            allowMultiple={!isNew}
            onAdd={settings.addResource}
            onChange={settings.changeResource}
            onRemove={settings.removeResource}
            onCommandChange={settings.changeCommand}
            onError={setError}
            onOpenConnectors={onOpenConnectors}
          />
        </Setup>
        {!isNew && (
          <>
            {onOpenConnectors && (
              <Setup title={t('projectConnectedTools.title')}>
                <ProjectConnectedTools
                  connections={offered}
                  selected={form.connections}
                  required={form.resources.flatMap(({ connector_name: name }) =>
                    name ? connectionKey('github', name) : [],
                  )}
                  onChange={(connections) => change({ connections })}
                  onOpenConnectors={onOpenConnectors}
                />
              </Setup>
            )}
            <Setup title={t('projectSettings.skills')}>
              <ProjectSkillsPicker
                items={library.page.items}
                selected={form.skills}
                loading={library.isLoading}
                error={library.error}
                onChange={(skills) => change({ skills })}
                onOpenSkills={onOpenSkills}
              />
            </Setup>
          </>
        )}
        {project?.playbook && (
          <Setup title={t('projectSettings.teamSetup.title')}>
            <TeamSetup
              projectId={project.id}
              playbook={project.playbook}
              status={facts.playbook.value}
              onStatus={facts.playbook.replace}
            />
          </Setup>
        )}
        <Setup title={t('projectSettings.defaults.title')}>
          <TaskDefaults
            form={form}
            onChange={change}
            models={models}
            hasWorkspaces={facts.hasWorkspaces}
          />
        </Setup>
        <Setup title={t('projectSettings.environment.title')}>
          <EnvironmentFields form={form} onChange={change} />
        </Setup>
      </div>
    </FormDialog>
  )
}

/** What the server knows of a project beside its settings. */
function useProjectFacts(project: CodeProject | null, isOn: boolean) {
  const t = useTexts('code')
  const id = project?.id ?? null
  // Null while closed, `new` for a project that isn't saved, otherwise its id. The two loads below
  // share it, so they go on and off together.
  const subject = isOn ? (id ?? NEW_PROJECT) : null
  // A failure of this load is not among the errors below; `hasWorkspaces` is then false.
  const modes = useLoad(subject, '', () => codingApi.workspaceModes(id))
  // The two requests run side by side, and if one fails, neither result arrives. A new project has
  // no resources on the server, so an empty list takes the place of that request.
  const places = useLoad(subject, '', async () => {
    const [computers, resources] = await Promise.all([
      codingApi.computers(),
      id === null ? [] : codingApi.projectResources(id),
    ])
    // Only the availability of each resource is kept, as the resources themselves come from the
    // form, where they may have been changed.
    return { computers, availability: resources.map(({ availability }) => availability) }
  })
  // Has a subject only in the open dialog of a project with a playbook. Then `id` is set as well,
  // and the fallback is there just for the type.
  const playbook = useLoad(project?.playbook && isOn ? project.id : null, '', () =>
    codingApi.playbook(id ?? ''),
  )
  // Undefined means that nothing failed. Anything else becomes a message, with the fallback to
  // help `messageOf`.
  const errorOf = (failure: unknown, fallback: string) =>
    failure === undefined ? '' : messageOf(failure, fallback)
  // Values that haven't arrived become empty lists, so the sections can be drawn at once. A single
  // workspace mode leaves nothing to choose: one supported mode gives false, two give true.
  // `playbook` goes out whole, as the team section needs both its value and `replace`. Of two
  // errors, the one about availability is shown.
  return {
    computers: places.value?.computers ?? [],
    availability: places.value?.availability ?? [],
    hasWorkspaces: (modes.value?.supported.length ?? 0) > 1,
    playbook,
    error:
      errorOf(places.error, t('projectSettings.errors.checkAvailability')) ||
      errorOf(playbook.error, t('projectSettings.errors.inspectPlaybook')),
  }
}

interface SetupProps {
  readonly title: string
  readonly children: ReactNode
}

/** What it is about at the left, what can be set at the right. */
const Setup = ({ title, children }: SetupProps) => (
  <fieldset className="setup">
    <legend>{title}</legend>
    <div>{children}</div>
  </fieldset>
)

interface NameFieldProps {
  readonly isNew: boolean
  readonly name: string
  readonly onChange: (name: string) => void
}

/**
 * One input in two frames, depending on whether the project is new. The name is held by the form,
 * so the field only shows it and reports each change.
 */
function NameField({ isNew, name, onChange }: NameFieldProps) {
  const t = useTexts('code')
  // Ties the label to the input, with an id that no other field on the page shares.
  const id = useId()
  const field = (
    <Input
      id={id}
      // What a project is called comes first.
      // oxlint-disable-next-line jsx-a11y/no-autofocus
      autoFocus
      spellCheck={false}
      placeholder="atlas"
      value={name}
      onChange={onChange}
    />
  )
  if (isNew) return <FormField label={t('projectSettings.name')}>{field}</FormField>
  // The `setup` class is that of the sections below, but a single field takes a label tied by
  // `htmlFor` in place of a fieldset with a legend.
  return (
    <div className="setup is-name">
      <label htmlFor={id}>{t('projectSettings.name')}</label>
      {field}
    </div>
  )
}
