import { memo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import { projectDisplayName } from '../../lib/project-names'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import { projects, selectedProject } from '../../state/store/projects'
import { HarnessChoice } from './HarnessChoice'
import { LaterProjectPicker } from './pickers'
import './composer.css'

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
      <HarnessChoice />
    </div>
  )
})

function ProjectChoice() {
  const all = useStore(projects)
  const selected = useStore(selectedProject)
  const [isOpen, setIsOpen] = useState(false)
  // The place is kept: what stands below must not move when the projects are known.
  if (!all.some(isRunnableProject)) return <div className="composer-meta" />
  return (
    <div className="composer-meta">
      <LaterProjectPicker
        open={isOpen}
        onOpenChange={setIsOpen}
        project={isRunnableProject(selected) ? selected : null}
        onChange={selectedProject.set}
      />
      <HarnessChoice />
    </div>
  )
}
