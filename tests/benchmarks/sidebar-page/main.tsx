/*
 * Offers measure(count), which fills the task store, renders sidebar, composer and dialogs, and
 * answers with the least of 40 times for five actions. The times cover React's synchronous work
 * and the layout, not the painting. The root outlives a call, so a later call with another count
 * updates the same tree.
 */
import { createRoot } from 'react-dom/client'
import { flushSync } from 'react-dom'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { sidebarEntries } from '../../../renderer/brisel/app/screens'
import { ChatNavigation } from '../../../renderer/brisel/components/shell/sidebar/ChatNavigation'
import { Sidebar } from '../../../renderer/brisel/components/shell/sidebar/Sidebar'
import { AppDialogs } from '../../../renderer/brisel/app/dialogs/AppDialogs'
import { selectTask } from '../../../renderer/brisel/state/navigation'
import { TaskComposer } from '../../../renderer/brisel/views/chat/TaskComposer'
import { searchOpen } from '../../../renderer/brisel/state/store/frame'
import { changeTask, setTasks } from '../../../renderer/brisel/state/store/tasks'

const ROUNDS = 40
const DAY_MS = 86_400_000

const root = createRoot(document.body.appendChild(document.createElement('div')))

/** Until the change is drawn and laid out. */
function timeOf(change: () => void): number {
  const start = performance.now()
  flushSync(change)
  document.body.getBoundingClientRect()
  return performance.now() - start
}

/**
 * Disturbances can only add time, so the least is the steadiest figure. The round is passed on so
 * that a change can differ from the one before, as 'Name 0' does from 'Name 1'.
 */
const leastOf = (work: (round: number) => number): number =>
  Math.min(...Array.from({ length: ROUNDS }, (_, round) => work(round)))

/**
 * One day apart, newest first: task-0 is from now, task-3 from three days ago.
 */
const tasksOf = (count: number) =>
  Array.from({ length: count }, (_, at) => ({
    id: `task-${at}`,
    title: `What the ${at}th customer wrote about their order`,
    messages: [],
    updatedAt: new Date(Date.now() - at * DAY_MS).toISOString(),
  }))

function typeLetter(): void {
  document.querySelector('textarea')?.focus()
  document.execCommand('insertText', false, 'a')
}

Object.assign(window, {
  /** What a person does all day, in milliseconds each. */
  measure(count: number) {
    flushSync(() => {
      setTasks(tasksOf(count))
      root.render(
        <>
          <Sidebar>
            <ChatNavigation entries={sidebarEntries} />
          </Sidebar>
          <TaskComposer taskId="task-3" />
          <AppDialogs />
        </>,
      )
    })
    // Rounds 0 to 39 select the task of the same number, so count has to be at least 40.
    return {
      open: leastOf((round) => timeOf(() => selectTask(`task-${round}`))),
      rename: leastOf((round) =>
        timeOf(() => changeTask('task-3', (task) => ({ ...task, title: `Name ${round}` }))),
      ),
      stream: leastOf((round) =>
        timeOf(() =>
          changeTask('task-3', (task) => ({
            ...task,
            messages: [{ role: '_streaming', content: `Word ${round}` }],
          })),
        ),
      ),
      type: leastOf(() => timeOf(typeLetter)),
      search: leastOf(() => {
        // Closing is flushed after the clock has stopped, so that the next round opens from closed
        // again.
        const ms = timeOf(() => searchOpen.set(true))
        flushSync(() => searchOpen.set(false))
        return ms
      }),
    }
  },
})
