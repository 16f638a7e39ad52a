import type { ComponentPropsWithRef } from 'react'
import { formatLabel, useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'

interface ProjectButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'children'> {
  readonly project: ProjectRecord | null
  readonly noneLabel?: string
}

/** The closed project picker. */
export function ProjectButton({ project, noneLabel, ...rest }: ProjectButtonProps) {
  const t = useTexts('projects')
  const shown = projectDisplayName(project) || noneLabel || t('projectPicker.workInProject')
  return (
    <button
      type="button"
      className="select quiet"
      title={t('projectPicker.choose')}
      aria-label={formatLabel(t('projectPicker.choose'), shown)}
      {...rest}
    >
      <Icon of="folder" size={14} />
      <span className="select-value">{shown}</span>
      <Icon of="chevDown" size={12} />
    </button>
  )
}
