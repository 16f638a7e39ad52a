/*
 * Draws the sidebar's list of coding tasks with its search, order menu, archive and one task menu
 * shared by all rows. The sessions first pass through the pin hook, and the tasks it returns are
 * split by query and navigation preference into pinned, grouped and archived. The same split feeds
 * both the drawing and the keyboard focus, so the two have to agree on which rows exist and in
 * what order. Errors from pinning and from menu actions meet in one note above the list.
 */
import { type ReactNode, useCallback, useId, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon, Menu, type AnchorRectangle } from '../../../ui'
import { useRovingRows } from '../../components/shell/sidebar/use-roving-rows'
import type { CodeTask } from '../../lib/code-tasks/status'
import { CodeSidebarRow } from './CodeSidebarRow'
import { OrganizeMenu } from './OrganizeMenu'
import { sidebarLists } from './sidebar-lists'
import { useCodeTaskMenu, type CodeTaskActions } from './use-code-task-menu'
import { useCodeTaskSeen } from './use-code-task-seen'
import { useNavigationPreference } from './use-navigation-preference'
import { useQuickPins } from './use-quick-pins'
import '../../components/shell/sidebar/sidebar.css'
import './code-sidebar.css'

/** With fewer, a look finds any of them. */
const SEARCHED_FROM = 5

/**
 * The task actions are part of the props so that they can be handed on whole to the menu hook.
 */
interface CodeSidebarSessionsProps extends CodeTaskActions {
  /** All of them, the archived too. */
  readonly sessions: readonly CodeTask[]
  /**
   * Also decides whether the archive opens by itself, and is passed to the hooks for unread marks
   * and for focus.
   */
  readonly selectedId: string | null
  /** False until a list has come: then nobody can say that there are none. */
  readonly isKnown?: boolean
  /**
   * Governs the times in the rows as well as the counts beside the group headings; the archive
   * shows its count regardless.
   */
  readonly showCounters?: boolean
  readonly onSelect: (id: string) => void
}

/** The coding tasks in the sidebar: what waits for the person, what works, what is done. */
export function CodeSidebarSessions(props: CodeSidebarSessionsProps) {
  const { sessions, selectedId, isKnown = true, showCounters = false, onSelect } = props
  const t = useTexts('code')
  const [query, setQuery] = useState('')
  const [navigation, navigate] = useNavigationPreference()
  const [error, setError] = useState<string | null>(null)
  // From here on the lists and the menu use these tasks and not the sessions from the props, so
  // that a pin shows in both alike.
  const { tasks, isPinning, togglePinned } = useQuickPins(sessions, props.onSetPinned, setError)
  const isUnread = useCodeTaskSeen(sessions, selectedId)
  // The two handlers stand after the spread so that they win over props of the same name.
  const { items, dialogs } = useCodeTaskMenu({
    ...props,
    onTogglePinned: togglePinned,
    onError: setError,
  })
  // Holds the id and not the task, so the menu is built from the task as it is now and not as it
  // was on opening. Whether it is open is kept apart: after closing, the id and anchor remain and
  // the menu stays mounted with its contents.
  const [menu, setMenu] = useState<{ readonly id: string; readonly anchor: AnchorRectangle }>()
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  // Its identity stays the same between renders, which the memoized rows depend on. The rectangle
  // is measured at once, because currentTarget holds the button only while the event is being
  // handled.
  const openMenu = useCallback((task: CodeTask, event: { readonly currentTarget: Element }) => {
    setMenu({ id: task.id, anchor: event.currentTarget.getBoundingClientRect() })
    setIsMenuOpen(true)
  }, [])

  const { pinned, groups, archived } = sidebarLists(tasks, query, navigation)
  // Asks the archived list after the search, so a selected task that the query filters out does
  // not count as lying in it.
  const archive = useArchive(archived.some(({ id }) => id === selectedId))
  // Must follow the order in which the rows are drawn below, since the arrow keys walk through
  // this list. Archived rows join only while the archive is open; otherwise the focus could be
  // sent to a row that is not on the page.
  const shown = [
    ...pinned,
    ...groups.flatMap((group) => group.tasks),
    ...(archive.isOpen ? archived : []),
  ]
  const keys = useRovingRows(shown, selectedId)
  // Undefined once the task has left the list; the menu then gets no items and falls back to the
  // name for untitled tasks.
  const menuTask = tasks.find(({ id }) => id === menu?.id)
  // A closed archive adds nothing to the shown rows, so it is asked separately. With 0 open and 3
  // archived tasks the note stays away, as the archive button is there to be seen.
  const hasNone = shown.length === 0 && archived.length === 0

  // Used for pinned, grouped and archived rows alike, so that they share one tab stop and one
  // menu.
  const drawRow = (task: CodeTask) => (
    <CodeSidebarRow
      key={task.id}
      task={task}
      isSelected={task.id === selectedId}
      isUnread={isUnread(task)}
      showsTime={showCounters}
      isMenuOpen={isMenuOpen && menu?.id === task.id}
      isTabStop={task.id === keys.tabStop}
      onFocusRow={keys.onFocusRow}
      onSelect={onSelect}
      onMenu={openMenu}
    />
  )
  // An empty group draws nothing, not even its heading. The label serves as the key, so groups
  // side by side need different ones; a group without a label is drawn below as a plain list.
  const drawGroup = (label: string, rows: readonly CodeTask[]) =>
    rows.length > 0 && (
      <TaskGroup key={label} label={label} count={showCounters ? rows.length : undefined}>
        {rows.map(drawRow)}
      </TaskGroup>
    )
  return (
    <section className="code-sidebar" aria-label={t('sidebarSessions.title')}>
      <div className="nav-heading">
        <h2>{t('sidebarSessions.title')}</h2>
        <OrganizeMenu navigation={navigation} onChange={navigate} />
      </div>
      {sessions.length >= SEARCHED_FROM && (
        <label className="code-sidebar-search">
          <Icon of="search" size={16} />
          <input
            type="search"
            value={query}
            placeholder={t('sidebarSessions.searchPlaceholder')}
            aria-label={t('sidebarSessions.searchAriaLabel')}
            spellCheck={false}
            onChange={(event) => setQuery(event.target.value)}
          />
        </label>
      )}
      {error && <output className="code-sidebar-note">{error}</output>}
      {/* The arrow keys only move the focus between the rows, which are buttons. */}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
      <div className="code-sidebar-list" ref={keys.ref} onKeyDown={keys.onKeyDown}>
        {hasNone && isKnown && (
          <p className="code-sidebar-note">
            {t(query.trim() ? 'sidebarSessions.noMatch' : 'sidebarSessions.empty')}
          </p>
        )}
        {drawGroup(t('sidebarSessions.pinned'), pinned)}
        {groups.map((group) =>
          group.label ? (
            drawGroup(group.label, group.tasks)
          ) : (
            <ul key="all" className="nav code-sidebar-all">
              {group.tasks.map(drawRow)}
            </ul>
          ),
        )}
        {archived.length > 0 && (
          <div className="code-sidebar-archive">
            <button
              type="button"
              className="nav-row"
              aria-expanded={archive.isOpen}
              onClick={archive.toggle}
            >
              <Icon of="chevRight" size={12} />
              {t('sidebarSessions.archived')}
              <span className="code-task-time">{archived.length}</span>
            </button>
            {archive.isOpen && <ul>{archived.map(drawRow)}</ul>}
          </div>
        )}
      </div>
      {menu && (
        <Menu
          open={isMenuOpen}
          anchor={menu.anchor}
          width={200}
          ariaLabel={t('sidebarSessions.actionsFor', {
            name: menuTask?.title || t('sidebarSessions.untitledLower'),
          })}
          items={menuTask && items(menuTask, { pinBusy: isPinning(menuTask.id) })}
          onClose={() => setIsMenuOpen(false)}
        />
      )}
      {dialogs}
    </section>
  )
}

interface TaskGroupProps {
  readonly label: string
  readonly count?: number
  readonly children: ReactNode
}

function TaskGroup({ label, count, children }: TaskGroupProps) {
  // Ties the section to its heading, with an id that stays unique however many groups are drawn.
  const id = useId()
  return (
    <section aria-labelledby={id}>
      <h3 id={id} className="nav-heading">
        <span className="cut">{label}</span>
        {count !== undefined && <span className="code-task-time">{count}</span>}
      </h3>
      <ul className="nav">{children}</ul>
    </section>
  )
}

/** Opens by itself when the selected task comes to lie in it. */
function useArchive(hasSelected: boolean) {
  // The last known answer is kept beside the open state, so that a change can be told from a mere
  // new render.
  const [state, setState] = useState({ isOpen: hasSelected, hadSelected: hasSelected })
  // Setting state while rendering lets React start over before anything is painted, and the
  // comparison ends the loop. When an archived task gets selected, false becomes true and the
  // archive opens; when the selection leaves, it stays as it was.
  if (state.hadSelected !== hasSelected) {
    setState({ isOpen: state.isOpen || hasSelected, hadSelected: hasSelected })
  }
  return {
    isOpen: state.isOpen,
    // Leaves hadSelected alone, so a person can close the archive over the selected task and it
    // stays closed.
    toggle: () => setState({ ...state, isOpen: !state.isOpen }),
  }
}
