import { useEffect, useRef } from 'react'
import { isOfInputMethod } from '../../../../shared/input-method'
import { useTexts } from '../../../lib/i18n'
import { IconButton, useInFront, useOverlayPresence, useSwipeAway, useWayBack } from '../../../ui'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import { toggleRail, useRailPlace, useRailSubject } from '../../state/rail'
import { useRunning } from '../../state/store/work'
import { ArtifactsRailCard } from './ArtifactsRailCard'
import { ContextRailCard } from './ContextRailCard'
import { ProgressRailCard } from './ProgressRailCard'
import { ScheduledRailSection } from './ScheduledRailSection'
import { SharedLiveAppsSection } from './SharedLiveAppsSection'
import './rail.css'

/** What belongs to a task or a project, beside it. */
export function Rail() {
  const place = useRailPlace()
  const { project = null, task } = useRailSubject() ?? {}
  const t = useTexts('chat')
  const hasLiveApps = useLiveAppsEnabled()
  const isDrawer = place === 'drawer'
  const isWorking = useRunning()(task?.id ?? '')
  const closer = useRef<HTMLButtonElement>(null)
  const rail = useRef<HTMLElement>(null)
  useInFront(rail, isDrawer)
  useOverlayPresence(isDrawer)
  useWayBack(isDrawer, toggleRail)
  const swipe = useSwipeAway(isDrawer ? 'right' : null, toggleRail)
  useEffect(() => {
    if (!isDrawer) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !isOfInputMethod(event)) toggleRail()
    }
    window.addEventListener('keydown', onKeyDown)
    closer.current?.focus()
    return () => {
      window.removeEventListener('keydown', onKeyDown)
      // The button that called it comes back with the next drawing.
      requestAnimationFrame(() => document.querySelector<HTMLElement>('.rail-toggle')?.focus())
    }
  }, [isDrawer])
  return (
    <>
      {isDrawer && <div className="rail-scrim" aria-hidden="true" onClick={toggleRail} />}
      <aside
        ref={rail}
        className="rail"
        data-place={place}
        aria-label={task?.title || project?.name}
        {...swipe}
      >
        <header className="rail-head">
          <IconButton
            ref={closer}
            of="panelRight"
            size="sm"
            iconSize={16}
            label={t('chatView.header.collapsePanel')}
            data-twin="rail"
            onClick={toggleRail}
          />
        </header>
        <div className="rail-scroll">
          {task && (
            <ProgressRailCard
              taskId={task.id}
              projectPath={task.projectPath || project?.path || ''}
            />
          )}
          <ArtifactsRailCard project={project} taskId={task?.id} />
          {hasLiveApps && project?.id && <SharedLiveAppsSection projectId={project.id} />}
          <ContextRailCard
            project={project}
            taskId={task?.id}
            // The agent may have changed anything once it is done.
            refreshKey={`${task?.id} ${isWorking}`}
          />
          {project && !task && <ScheduledRailSection project={project} />}
        </div>
      </aside>
    </>
  )
}
