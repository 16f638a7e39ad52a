import { useEffect, useMemo, useState } from 'react'
import { look } from '../../../lib/look/look'
import { isNoted, note } from '../../../lib/noted'
import { useStore } from '../../../lib/store'
import { isAsking } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import { HomeScreen, type HomeScreenProps } from './HomeScreen'
import { selectTask } from '../../state/navigation'
import { sendFromComposer } from '../../state/send/start-task'
import { composerPrefill, newTaskPicks, pickForNewTask } from '../../state/store/composer'
import {
  projects,
  runnableProjects,
  selectedProject,
  selectedRunnableProject,
} from '../../state/store/projects'
import { health, isServerOnline } from '../../state/store/server'
import { changeTask, listedTasks } from '../../state/store/tasks'
import {
  useComposerConnectors,
  useComposerFiles,
  useComposerModels,
} from '../../components/composer/useComposer'

const send: HomeScreenProps['onSend'] = (text, { harness, output, taskMode, ...options }) =>
  sendFromComposer(text, {
    harness,
    output,
    taskMode,
    startVia: options.startVia,
    entryExampleId: options.entryExampleId,
  })

const isActive = ({ status }: TaskRecord): boolean => status === 'active'

function clearActive(): void {
  for (const { id } of listedTasks.get().filter(isActive)) {
    changeTask(id, (task) => ({ ...task, status: 'idle' }))
  }
}

const prefill: HomeScreenProps['onPrefill'] = (text, select, andSend) =>
  composerPrefill.set({ text, select, send: andSend, bump: nextBump() })

let lastBump = 0
/** Two texts may be asked for within one millisecond. */
function nextBump(): number {
  lastBump = Math.max(lastBump + 1, Date.now())
  return lastBump
}

/** The greeting comes in once. Who opens the app every day would soon have seen enough of it. */
const GREETED_KEY = 'vekko.greeted'

/** The home screen with what the App knows. */
export function HomePane() {
  const online = useStore(isServerOnline)
  const { status, config_ready: configReady } = useStore(health)
  const [skipIntro] = useState(() => isNoted(GREETED_KEY))
  useEffect(() => note(GREETED_KEY), [])
  const picks = useStore(newTaskPicks)
  const all = useStore(projects)
  const selected = useStore(selectedProject)
  const tasks = useStore(listedTasks)
  const activeTasks = useMemo(
    () => tasks.filter(isActive).map((task) => ({ ...task, isAsking: isAsking(task) })),
    [tasks],
  )
  const models = useComposerModels(picks, pickForNewTask)
  const connectors = useComposerConnectors(picks.disabledConnections, (disabledConnections) =>
    pickForNewTask({ disabledConnections }),
  )
  // Both read the stores that were just drawn from.
  const runnable = useMemo(() => (all ? runnableProjects() : []), [all])
  const project = useMemo(() => (selected ? selectedRunnableProject() : null), [selected])
  return (
    <HomeScreen
      {...models}
      {...connectors}
      {...useComposerFiles('new')}
      greeting={useStore(look).greeting ?? undefined}
      onSend={send}
      serverOnline={online}
      configReady={status === 'offline' ? null : configReady !== false}
      skipIntro={skipIntro}
      activeTasks={activeTasks}
      onSelectTask={selectTask}
      onClearActive={clearActive}
      project={project}
      projects={runnable}
      onProjectChange={selectedProject.set}
      prefill={useStore(composerPrefill)}
      onPrefill={prefill}
      onPrefillConsumed={() => composerPrefill.set(null)}
    />
  )
}
