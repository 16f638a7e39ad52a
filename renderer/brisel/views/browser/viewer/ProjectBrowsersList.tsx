/*
 * Draws a menu button that lists the browsers of one task and of the other tasks in its project.
 * Opening the menu fetches the list, and the answer is split into the task's own browser, whose
 * tabs can be switched, closed or reopened, and the browsers of other tasks, which can be visited
 * or closed. An action that goes through run tells the parent with onChanged and closes the menu
 * when it succeeds, or puts its reason in the first row when it fails.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { useStore } from '../../../../lib/store'
import { IconButton, Menu, type MenuEntry } from '../../../../ui'
import {
  closeTaskBrowser,
  closeTaskTab,
  fetchTaskBrowsers,
  switchTaskTab,
} from '../../../api/browse'
import { longTabTitle } from '../../../lib/turn/browser-words'
import { openForTask, showBrowserOf } from '../../../state/browser/task-browser'
import { listedTasks } from '../../../state/store/tasks'
import { readTaskBrowsers, type TaskBrowser } from './project-browsers'

interface ProjectBrowsersListProps {
  readonly taskId: string
  /** The browser of this task shows something else now. */
  readonly onChanged: () => void
}

interface Loaded {
  readonly isLoading: boolean
  readonly browsers: readonly TaskBrowser[]
  readonly error: string
}

/** The browsers of the project's tasks, and their tabs. */
export function ProjectBrowsersList({ taskId, onChanged }: ProjectBrowsersListProps) {
  const t = useTexts('chat')
  const all = useStore(listedTasks)
  const [isOpen, setIsOpen] = useState(false)
  const [{ isLoading, browsers, error }, setLoaded] = useState<Loaded>({
    isLoading: false,
    browsers: [],
    error: '',
  })
  const own = all.find(({ id }) => id === taskId)
  // A task with a projectId is compared by that id alone; one without it is compared by project
  // name.
  const others = all.filter(
    ({ id, projectId, projectName }) =>
      id !== taskId &&
      (projectId ? projectId === own?.projectId : projectName === own?.projectName),
  )

  // Empties the list before asking, so rows from an earlier opening are not offered while the new
  // answer is on its way.
  const load = async () => {
    setLoaded({ isLoading: true, browsers: [], error: '' })
    try {
      const answer = await fetchTaskBrowsers([taskId, ...others.map(({ id }) => id)])
      setLoaded({ isLoading: false, browsers: readTaskBrowsers(answer), error: '' })
    } catch {
      setLoaded({ isLoading: false, browsers: [], error: t('browser.projectBrowsers.listFailed') })
    }
  }
  // Gives back a click handler and starts nothing itself. On failure the browsers stay as they
  // were and only the error changes, so the action can be tried again from the same rows.
  const run = (act: () => Promise<unknown>) => async () => {
    try {
      await act()
      onChanged()
      setIsOpen(false)
    } catch (failure) {
      const reason = messageOf(failure, t('browser.projectBrowsers.failed'))
      setLoaded((before) => ({ ...before, error: reason }))
    }
  }

  const mine = browsers.find((browser) => browser.taskId === taskId)
  // Serves twice: it names the rows, and it drops browsers whose task is not among the others, the
  // task's own included.
  const titles = new Map(others.map(({ id, title }) => [id, title]))
  const theirs = browsers.filter((browser) => titles.has(browser.taskId))

  const ownRows = (): readonly MenuEntry[] => {
    if (!mine) return [{ label: t('browser.projectBrowsers.noneMine'), disabled: true }]
    const { tabs, parked, isHeld } = mine
    // With three tabs of which one is active, the row to close the others counts 2; with the
    // active tab alone that row is left out.
    const rest = tabs.filter(({ isActive }) => !isActive)
    return [
      isHeld && { label: t('browser.projectBrowsers.held'), disabled: true },
      ...tabs.map((tab) => ({
        key: tab.id,
        label: longTabTitle(tab),
        title: tab.url,
        hint: tab.isActive && t('browser.projectBrowsers.showing'),
        keepOpen: true,
        onClick: () => {
          // The tab already showing has nothing to switch to, so a click on it neither calls the
          // service nor closes the menu.
          if (!tab.isActive) void run(() => switchTaskTab(taskId, tab.id))()
        },
      })),
      rest.length > 0 && {
        label: t('browser.projectBrowsers.closeOthers', { count: rest.length }),
        keepOpen: true,
        onClick: run(async () => {
          // Closes one tab after another. If the second of three fails, the first is gone, the
          // third is not tried, and the menu still lists all three until it is opened again.
          for (const { id } of rest) await closeTaskTab(taskId, id)
        }),
      },
      ...parked.map((tab, index) => ({
        key: `parked ${index}`,
        label: t('browser.projectBrowsers.reopen', { tab: tab.title || longTabTitle(tab) }),
        hint: t('browser.projectBrowsers.saved'),
        keepOpen: true,
        onClick: run(() => openForTask(taskId, tab.url)),
      })),
    ]
  }
  // Another task's tabs are disabled rows, there to be read. Its browser cannot be closed from
  // here while someone watches or holds it.
  const rowOf = (browser: TaskBrowser): MenuEntry => {
    const { taskId: id, sessionId, tabs, url, isHeld, isWatched } = browser
    return {
      key: id,
      label: titles.get(id) || t('taskRows.untitled'),
      hint:
        tabs.length > 0
          ? t('browser.projectBrowsers.tabCount', { count: tabs.length })
          : longTabTitle({ title: '', url }),
      submenu: [
        ...tabs.map((tab) => ({ key: tab.id, label: longTabTitle(tab), disabled: true })),
        { separator: true },
        {
          label: t('browser.projectBrowsers.goTo'),
          // Only moves the view and changes no browser, so it does without run and onChanged.
          onClick: () => showBrowserOf(id, sessionId),
        },
        {
          label: t('browser.projectBrowsers.closeIts'),
          title: isWatched ? t('browser.projectBrowsers.watching') : undefined,
          disabled: isWatched || isHeld,
          onClick: run(() => closeTaskBrowser(id)),
        },
      ],
    }
  }
  // After a failed load there is no browser at all, so the error stands alone: the row saying this
  // task has none would claim something nobody knows. After a failed action the task's own rows
  // remain below the error.
  const items: readonly MenuEntry[] = isLoading
    ? [{ label: t('browser.projectBrowsers.looking'), disabled: true }]
    : [
        error !== '' && { label: error, disabled: true },
        (mine || !error) && { heading: t('browser.projectBrowsers.thisTask') },
        ...(mine || !error ? ownRows() : []),
        theirs.length > 0 && { separator: true },
        theirs.length > 0 && { heading: t('browser.projectBrowsers.otherTasks') },
        ...theirs.map(rowOf),
      ]
  return (
    <Menu
      align="end"
      width={340}
      open={isOpen}
      onOpenChange={(open) => {
        // Runs when the menu itself opens or closes. The close inside run sets the state directly,
        // and the next opening loads anew, so run has no need to refresh the list.
        setIsOpen(open)
        if (open) void load()
      }}
      ariaLabel={t('browser.projectBrowsers.title')}
      trigger={
        <IconButton
          of="layers"
          size="sm"
          iconSize={16}
          label={t('browser.projectBrowsers.title')}
        />
      }
      items={items}
    />
  )
}
