import { useStore } from '../../lib/store'
import { HomePane } from './screens/HomePane'
import { TaskScreen } from './screens/TaskScreen'
import { selection } from './store/selection'

/** The screen that the route names. */
export function Screen() {
  const { route } = useStore(selection)
  return route === 'task' ? <TaskScreen /> : <HomePane />
}
