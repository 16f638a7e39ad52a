import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon, Select } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import type { ComposerProps } from '../../lib/composer-types'

/** The project that a task runs in: a choice for a new task, a fact for one that has begun. */
export const ProjectControl = memo(function ProjectControl({
  composer,
}: {
  readonly composer: ComposerProps
}) {
  const { project, projects = [], onProjectChange, metaReadOnly = false } = composer
  const t = useTexts('chat')
  const p = useTexts('projects')
  const folder = <Icon of="folder" size={14} />
  if (metaReadOnly) {
    return (
      <div className="composer-meta">
        <span className="meta-pill" title={t('composer.project.fixed')}>
          {folder}
          <span className="cut">
            {project ? projectDisplayName(project) : t('composer.project.none')}
          </span>
        </span>
      </div>
    )
  }
  // The place is kept: what stands below must not move when the projects are known.
  if (projects.length === 0) return <div className="composer-meta" />
  return (
    <div className="composer-meta">
      <Select
        variant="quiet"
        leading={folder}
        ariaLabel={p('projectPicker.choose')}
        placeholder={t('composer.project.none')}
        value={project?.name ?? null}
        onValueChange={(name) => {
          const chosen = projects.find((one) => one.name === name)
          if (chosen) onProjectChange?.(chosen)
        }}
        options={projects.map((one) => ({ value: one.name ?? '', label: projectDisplayName(one) }))}
      />
    </div>
  )
})
