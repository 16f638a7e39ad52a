import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { cx, EmptyState, PixelSprite, Spinner } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { FailureBoundary } from '../../components/shell/FailureBoundary'
import { ScreenFailed } from '../../components/shell/screen-states'
import { trackCodeViewOpened } from '../../lib/analytics/code'
import { useCurrentUser } from '../../state/account/use-current-user'
import { SkillScopeContext } from '../composer/palette/use-skill-library'
import { codeNavigation } from '../data/navigation'
import { useKnownProjects } from '../data/use-code-projects'
import { useCodeTasks } from '../data/use-code-task-list'
import { CodeTaskAttentionBar } from '../notices/CodeTaskAttentionBar'
import { useTaskNotifications } from '../notices/use-task-notifications'
import { WorkspaceCleanupNotice } from '../notices/WorkspaceCleanupNotice'
import { WorkspaceNote } from '../notices/WorkspaceNote'
import { CodeNewTaskView } from '../new-task/CodeNewTaskView'
import { settleUnansweredStarts } from '../new-task/draft/unanswered-start'
import { useLiveSession } from '../session/live/use-code-session-live'
import { connectorsReturn, visitConnectors } from '../places/connectors-return'
import { codeScreens, standingParts } from './parts'
import { openProjectSettings } from '../places/project-dialog'
import { showCodeTask } from '../places/steps'
import { TaskBar } from '../task-bar/TaskBar'
import { TaskScreen } from './TaskScreen'
import { useOpenTask } from './use-open-task'
import { watchCodePlace } from './watch-place'
import '../../components/shell/app-shell.css'
import './workspace.css'

interface CodeWorkspaceViewProps {
  /** Another workspace shows otherwise: this one waits as it is, and asks nobody for anything. */
  readonly isActive: boolean
}

/** The workspace for code: tasks that work on a person's own projects. */
export function CodeWorkspaceView({ isActive }: CodeWorkspaceViewProps) {
  useEffect(() => {
    if (isActive) trackCodeViewOpened()
  }, [isActive])
  useEffect(watchCodePlace, [])
  useEffect(settleUnansweredStarts, [])
  const session = useOpenTask(isActive)
  const { selectedId, route } = useStore(codeNavigation)
  const scope = useCurrentUser()?.sub ?? 'signed-out'
  return (
    <SkillScopeContext value={scope}>
      <div className="code-workspace">
        <Head session={session} isActive={isActive} scope={scope} />
        <FailureBoundary
          of={`${route} ${selectedId}`}
          fallback={(retry) => <ScreenFailed onRetry={retry} />}
        >
          <Place session={session} />
        </FailureBoundary>
        {standingParts.map((Part, index) => (
          <Part key={index} />
        ))}
      </div>
    </SkillScopeContext>
  )
}

interface HeadProps {
  readonly session: CodingSession | null
  readonly isActive: boolean
  /** Names the account. */
  readonly scope: string
}

/** What is open, what waits elsewhere, and what the whole workspace has to say. */
function Head({ session, isActive, scope }: HeadProps) {
  const { selectedId, isNewTask } = useStore(codeNavigation)
  const { tasks } = useCodeTasks()
  const notifications = useTaskNotifications({
    sessions: tasks,
    isActive,
    scope,
    onSelect: showCodeTask,
  })
  return (
    <>
      <header className={cx('code-head', session && 'is-task')}>
        {session && <TaskBar session={session} />}
        <CodeTaskAttentionBar
          sessions={tasks}
          selectedId={isNewTask ? null : selectedId}
          hasNotifications={notifications.isOn}
          onToggleNotifications={notifications.toggle}
          onSelect={showCodeTask}
        />
      </header>
      <WorkspaceCleanupNotice key={scope} isActive={isActive} taskCount={tasks.length} />
      {notifications.problem && (
        <WorkspaceNote icon="bellOff" isQuiet>
          {notifications.problem}
        </WorkspaceNote>
      )}
    </>
  )
}

/** What fills the room below the head. */
function Place({ session }: Pick<HeadProps, 'session'>) {
  const t = useTexts('code')
  const { selectedId, isNewTask, route } = useStore(codeNavigation)
  const { tasks, loading, error } = useCodeTasks()
  const back = useStore(connectorsReturn)
  const { selectedId: projectId } = useKnownProjects()
  const screen = route && (codeScreens[route] ?? codeScreens.tasks)
  if (!screen && selectedId !== null) {
    return session ? <TaskScreen key={session.id} session={session} /> : <Unknown id={selectedId} />
  }
  if (!screen && !isNewTask && loading) return <Waiting>{t('codeView.loadingTasks')}</Waiting>
  // Who only looks at the connectors meanwhile finds the new task as they left it.
  const isSuspended = back?.to === 'new-task'
  return (
    <>
      {screen && <screen.Screen />}
      {(isSuspended || !screen) && (
        <CodeNewTaskView
          isSuspended={isSuspended}
          listError={tasks.length === 0 ? error : ''}
          onOpenConnectors={codeScreens.connectors && (() => visitConnectors(projectId))}
          onOpenProjectSettings={codeScreens.projects && (() => openProjectSettings(projectId))}
          onCreateProject={codeScreens.projects && (() => openProjectSettings(null))}
        />
      )}
    </>
  )
}

/** The open task is not in any list yet. */
function Unknown({ id }: { readonly id: string }) {
  const t = useTexts('code')
  const { loading, error } = useLiveSession(id)
  if (loading) return <Waiting>{t('codeView.restoringTask')}</Waiting>
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={error || t('codeView.restoreFailed')}
    />
  )
}

const Waiting = ({ children }: { readonly children: string }) => (
  <output className="screen-state code-waiting">
    <Spinner />
    {children}
  </output>
)
