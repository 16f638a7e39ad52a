import { useStore } from '../../lib/store'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { ScreenFailed } from './screens/conversation-states'
import { HomePane } from './screens/HomePane'
import { TaskScreen } from './screens/TaskScreen'
import { selection } from '../state/store/selection'

/** The screen that the route names. */
export function Screen() {
  const { route, activeTaskId } = useStore(selection)
  return (
    <FailureBoundary
      of={`${route} ${activeTaskId}`}
      fallback={(retry) => <ScreenFailed onRetry={retry} />}
    >
      {route === 'task' ? <TaskScreen /> : <HomePane />}
    </FailureBoundary>
  )
}
