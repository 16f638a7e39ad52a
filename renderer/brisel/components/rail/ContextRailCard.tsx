import { useTexts } from '../../../lib/i18n'
import { isTemporaryId } from '../../../lib/temporary-id'
import { host } from '../../../platform/host'
import { showsDesktopOffers } from '../../lib/desktop-offers'
import { useOrgMode } from '../../lib/feature-flags'
import type { ProjectRecord } from '../../lib/projects'
import { MemoryLists } from './MemoryLists'
import { ProjectFilesList } from './ProjectFilesList'
import { RailCard } from './RailCard'
import { TaskUploadsList } from './TaskUploadsList'
import { WorkingFoldersOffer } from './WorkingFoldersOffer'
import { WorkingFoldersSection } from './WorkingFoldersSection'

interface ContextRailCardProps {
  readonly project: ProjectRecord | null
  readonly taskId?: string
  /** Another one after each turn, which may have changed anything. */
  readonly refreshKey: string
}

/** What the agent works from: files, folders, and what it remembers. */
export function ContextRailCard({ project, taskId, refreshKey }: ContextRailCardProps) {
  const t = useTexts('shell')
  const isOrganization = useOrgMode()
  const name = project?.name
  // The server knows no other tasks.
  const savedTask = name && taskId && !isTemporaryId(taskId) ? taskId : null
  return (
    <RailCard title={t('rail.context.title')}>
      {project && name && <ProjectFilesList key={name} project={project} refreshKey={refreshKey} />}
      {name && savedTask && (
        <TaskUploadsList
          key={`uploads ${savedTask}`}
          projectName={name}
          taskId={savedTask}
          refreshKey={refreshKey}
        />
      )}
      {savedTask && host.isDesktop && !isOrganization && (
        <WorkingFoldersSection key={savedTask} taskId={savedTask} refreshKey={refreshKey} />
      )}
      {savedTask && showsDesktopOffers() && <WorkingFoldersOffer />}
      <MemoryLists project={project} refreshKey={refreshKey} />
    </RailCard>
  )
}
