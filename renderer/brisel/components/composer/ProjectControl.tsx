import { memo, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, Select } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import { projects, selectedProject } from '../../state/store/projects'

interface ProjectControlProps {
  /** The one in which its tasks begin. Without it the person picks. */
  readonly project?: ProjectRecord
}

/** The project that a new task runs in. */
export const ProjectControl = memo(function ProjectControl({ project }: ProjectControlProps) {
  const t = useTexts('chat')
  if (!project) return <ProjectChoice />
  return (
    <div className="composer-meta">
      <span className="meta-pill" title={t('composer.project.fixed')}>
        <Icon of="folder" size={14} />
        <span className="cut">{projectDisplayName(project)}</span>
      </span>
    </div>
  )
})

function ProjectChoice() {
  const t = useTexts('chat')
  const p = useTexts('projects')
  const all = useStore(projects)
  const runnable = useMemo(() => all.filter(isRunnableProject), [all])
  const selected = useStore(selectedProject)
  // The place is kept: what stands below must not move when the projects are known.
  if (runnable.length === 0) return <div className="composer-meta" />
  return (
    <div className="composer-meta">
      <Select
        variant="quiet"
        leading={<Icon of="folder" size={14} />}
        ariaLabel={p('projectPicker.choose')}
        placeholder={t('composer.project.none')}
        value={isRunnableProject(selected) ? (selected?.name ?? null) : null}
        onValueChange={(name) => {
          const chosen = runnable.find((one) => one.name === name)
          if (chosen) selectedProject.set(chosen)
        }}
        options={runnable.map((one) => ({ value: one.name ?? '', label: projectDisplayName(one) }))}
      />
    </div>
  )
}
