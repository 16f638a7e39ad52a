/*
 * Fills the stores with made-up tasks, projects and artifacts and measures how the screens that
 * list them cope. One function on the window does it all for a named screen and a count: it opens
 * the screen several times, then keeps it open to jump through the list and to type in its search.
 * The stores have to be filled before anything is drawn, and each root has to be unmounted before
 * the next takes the same place.
 */
import type { ComponentType } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { artifacts, artifactsStatus } from '../../../renderer/brisel/state/data/artifacts'
import { setProjects } from '../../../renderer/brisel/state/store/projects'
import { setTasks } from '../../../renderer/brisel/state/store/tasks'
import { ArtifactsView } from '../../../renderer/brisel/views/artifacts/ArtifactsView'
import { ProjectsView } from '../../../renderer/brisel/views/projects/ProjectsView'
import { TasksView } from '../../../renderer/brisel/views/tasks/TasksView'
import { valueAt } from '../tools/tasks'

const ROUNDS = 12
const HOUR_MS = 3_600_000

const place = document.body.appendChild(document.createElement('div'))
place.style.cssText = 'display: flex; flex-direction: column; height: 100vh'

const SCREENS: Readonly<Record<string, ComponentType>> = {
  tasks: TasksView,
  projects: ProjectsView,
  artifacts: ArtifactsView,
}

/** Until it is drawn and laid out. */
function timeOf(change: () => void): number {
  const start = performance.now()
  // React would otherwise put the drawing off until after the second clock reading.
  flushSync(change)
  // Asking for a size makes the browser lay out the page now, inside the measured time.
  document.body.getBoundingClientRect()
  return performance.now() - start
}

const leastOf = (times: readonly number[]): number => Math.min(...times)
const frame = () => new Promise(requestAnimationFrame)

/** Ten tasks to a project. */
function fill(count: number): void {
  // Tasks and projects are tied by this name: task 37 belongs to "Customer 3", and project 3 is
  // named after task 30, which gives the same. The count should be a multiple of ten.
  const nameOf = (at: number) => `Customer ${Math.floor(at / 10)}`
  setProjects(
    Array.from({ length: count / 10 }, (_, at) => ({ id: `${at}`, name: nameOf(at * 10) })),
  )
  setTasks(
    Array.from({ length: count }, (_, at) => ({
      id: `task-${at}`,
      title: `What the ${at}th customer wrote about their order`,
      projectName: nameOf(at),
      messages: [],
      updatedAt: new Date(Date.now() - at * HOUR_MS).toISOString(),
    })),
  )
}

function fillArtifacts(count: number): void {
  artifacts.set(
    Array.from({ length: count }, (_, at) => ({
      id: `artifact-${at}`,
      title: `What the ${at}th customer ordered`,
      path: `/projects/orders/artifacts/order-${at}/order-${at}.md`,
      ext: at % 3 === 0 ? '.md' : '.html',
      projectId: `${at % 5}`,
      publishedUrl: at % 4 === 0 ? 'https://pages.example/order' : '',
      accessMode: 'public',
      mtime: Date.now() - at * HOUR_MS,
    })),
  )
  artifactsStatus.set('ready')
}

/**
 * Mounts the screen from nothing each time. Taking it down again is not part of the time.
 */
function open(Screen: ComponentType): number {
  const root = createRoot(place)
  const ms = timeOf(() => root.render(<Screen />))
  root.unmount()
  return ms
}

function typeInSearch(text: string): void {
  const field = place.querySelector('input')
  field?.focus()
  field?.select()
  // Replaces the selected text as a person's typing would and fires the input event that React
  // listens for. Setting the value directly would fire none.
  document.execCommand('insertText', false, text)
}

/** Whether items stand from the top of the page to its bottom, but where the list ends. */
function isFilled(scroller: Element): boolean {
  const { top, bottom } = scroller.getBoundingClientRect()
  const boxes = [...place.querySelectorAll('.item')].map((item) => item.getBoundingClientRect())
  const isAtStart = scroller.scrollTop < top + 200
  // Within 60 pixels of the end, the last item may stop short of the bottom edge.
  const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 60
  return (
    boxes.length > 0 &&
    (isAtStart || (boxes[0]?.top ?? 0) <= top) &&
    (isAtEnd || (boxes.at(-1)?.bottom ?? 0) >= bottom)
  )
}

/** How many of so many places that a person jumps to are empty in the very next picture. */
async function countBlanks(): Promise<number> {
  const scroller = place.querySelector('.collection-scroller')
  if (!scroller) throw new Error('Nothing scrolls.')
  let blanks = 0
  for (let round = 0; round < ROUNDS; round += 1) {
    // 7 and 12 share no factor, so each of the twelve places is visited once but in leaps: 0, 7,
    // 2, 9 and so on, in twelfths of the height. Going down in order would mean shorter ways,
    // which are easier to fill in time.
    scroller.scrollTop = (scroller.scrollHeight * ((round * 7) % ROUNDS)) / ROUNDS
    // Just one frame is granted, so a list that fills itself later counts as blank.
    await frame()
    if (!isFilled(scroller)) blanks += 1
  }
  // Back to the top, so that the typing that follows starts from there.
  scroller.scrollTop = 0
  await frame()
  return blanks
}

Object.assign(window, {
  async measure(name: string, count: number) {
    const Screen = SCREENS[name]
    if (!Screen) throw new Error(`No screen is called ${name}.`)
    fill(count)
    fillArtifacts(count)
    // These roots are all gone again before the one below is mounted, which stays for scrolling
    // and typing.
    const first = leastOf(Array.from({ length: ROUNDS }, () => open(Screen)))
    const root = createRoot(place)
    flushSync(() => root.render(<Screen />))
    await frame()
    const blanks = await countBlanks()
    // Types "0" to "11", each in place of the one before, so the list is searched anew with every
    // round.
    const keys = Array.from({ length: ROUNDS }, (_, at) => timeOf(() => typeInSearch(`${at}`)))
    typeInSearch(' ')
    root.unmount()
    return { first, blanks, key: valueAt(0.5, keys) }
  },
})
