/*
 * Draws the head of a chat: the way to the task, its title with a menu, and two buttons for the
 * browser and the rail. The way starts at the apps while a connection is being set up, and at the
 * projects otherwise. The whole is memoised on the task's fields, and the parts that depend on
 * stores subscribe to them by themselves, so they still change when the task does not.
 */
import { memo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, IconButton, type AnchorRectangle } from '../../../ui'
import { haveSameFields } from '../../../lib/same-fields'
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { BrowserShortcutButton } from '../../components/browser/BrowserShortcutButton'
import { RenameField } from '../../components/common/RenameField'
import { RailToggle } from '../../components/rail/RailToggle'
import { TaskMenu } from '../../components/shell/sidebar/TaskMenu'
import { projectDisplayName } from '../../lib/project-names'
import type { TaskRecord } from '../../lib/turn/types'
import { isConnectTask } from '../../state/actions/connect'
import { renameTask } from '../../state/actions/tasks'
import { navigateTo, openProject } from '../../state/navigation'
import { useDataVaultForm } from '../../state/store/data-vault-forms'
import { projectOfTask, projects } from '../../state/store/projects'
import { builtRoutes } from '../../state/store/selection'
import { BreadcrumbButton, BreadcrumbSeparator } from '../../components/shell/Breadcrumbs'
import '../../components/shell/breadcrumbs.css'
import './chat.css'

/**
 * Sets messages to null on both sides of the comparison, so a task that differs in its messages
 * alone counts as the same. Anything drawn in this header must therefore not depend on messages,
 * or it would go stale.
 */
const withoutMessages = (task: TaskRecord): object => ({ ...task, messages: null })

interface ChatHeaderProps {
  readonly task: TaskRecord
}
/** Nothing here tells of messages: the frames of an answer pass it by. */
const isSameHeader = (one: ChatHeaderProps, other: ChatHeaderProps): boolean =>
  haveSameFields(withoutMessages(one.task), withoutMessages(other.task))

/** Where the task lies, its title, and what can be done with it. */
export const ChatHeader = memo(function ChatHeader({ task }: ChatHeaderProps) {
  const t = useTexts('chat')
  // Both must hold: a form for this task and a task made for connecting. The hook stands first so
  // that it runs at each draw; behind the && it could be skipped, which React does not allow.
  const isConnecting = useDataVaultForm(task.id) !== null && isConnectTask(task.id)
  return (
    <header className="screen-head">
      {isConnecting ? (
        <>
          <BreadcrumbButton
            label={t('chatView.header.apps')}
            title={t('chatView.header.connectAppsAndData')}
            className="chat-head-root"
            onClick={() => navigateTo('customize')}
          />
          <BreadcrumbSeparator />
        </>
      ) : (
        <ProjectPath task={task} />
      )}
      <TaskTitle task={task} />
      <BrowserShortcutButton />
      <RailToggle />
    </header>
  )
}, isSameHeader)

/**
 * Each crumb brings its own separator, so a crumb that is left out leaves no stray mark before the
 * title. A task without a project, or with one that has no name to show, goes straight from the
 * projects link to the title.
 */
function ProjectPath({ task }: ChatHeaderProps) {
  const t = useTexts('chat')
  // Without a route for projects, the link to all of them is left out and the project's name is
  // plain text, as there is nowhere to go.
  const canOpenProjects = useStore(builtRoutes).has('projects')
  // The project is found anew when the list of projects changes.
  useStore(projects)
  const project = projectOfTask(task)
  const name = projectDisplayName(project)
  return (
    <>
      {canOpenProjects && (
        <>
          <BreadcrumbButton
            label={t('chatView.header.projects')}
            title={t('chatView.header.allProjects')}
            className="chat-head-root"
            onClick={() => navigateTo('projects')}
          />
          <BreadcrumbSeparator />
        </>
      )}
      {project && name && (
        <>
          {canOpenProjects ? (
            <BreadcrumbButton
              label={name}
              title={t('chatView.header.openProject', { project: name })}
              maxWidth={200}
              onClick={() => openProject(project)}
            />
          ) : (
            <span className="chat-project cut" title={name}>
              {name}
            </span>
          )}
          <BreadcrumbSeparator />
        </>
      )}
    </>
  )
}

/**
 * Shows either the title with its menu or a field to rename it. The menu's onRename leads to the
 * field, and the field's onDone leads back.
 */
function TaskTitle({ task }: ChatHeaderProps) {
  const t = useTexts('chat')
  const shell = useTexts('shell')
  // Holds the place of the menu and also whether it is open: null means closed.
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  const [isRenaming, setIsRenaming] = useState(false)
  // Remembers whether the renaming ended by key. The title button then takes the focus when it
  // replaces the field, so someone at the keyboard does not lose their place; after a click
  // elsewhere the focus is left alone.
  const [keepsFocus, setKeepsFocus] = useState(false)
  const { isMobile } = useViewportBreakpoints()
  // Comes after all the hooks, since their number and order must be the same in both forms.
  if (isRenaming) {
    return (
      <RenameField
        className="chat-title-field"
        name={task.title}
        label={shell('sidebar.renameTask')}
        onDone={(title, isByKey) => {
          // Closes the field before the renaming is done, without waiting for it. An empty title
          // changes nothing.
          setIsRenaming(false)
          setKeepsFocus(isByKey)
          if (title) void renameTask(task.id, title)
        }}
      />
    )
  }
  // Shared by the title and the small button. It measures whichever was clicked, so the menu opens
  // at that one, and a second click on either closes it.
  const toggle = ({ currentTarget }: { readonly currentTarget: Element }) =>
    setAnchor(anchor ? null : currentTarget.getBoundingClientRect())
  return (
    <div className="chat-title">
      <h1>
        <button
          type="button"
          className="crumb-now cut"
          title={task.title}
          // In place of the field, which had the focus.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus={keepsFocus}
          onClick={toggle}
        >
          {task.title}
        </button>
      </h1>
      {task.pinned && <Icon of="pin" size={12} />}
      <IconButton
        of={isMobile ? 'more' : 'chevDown'}
        size="xs"
        iconSize={isMobile ? 20 : 12}
        label={t('chatView.header.taskMenu')}
        className={cx('chat-title-menu', anchor && 'is-open')}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={toggle}
      />
      <TaskMenu
        task={task}
        open={anchor !== null}
        anchorRect={anchor}
        align="left"
        onClose={() => setAnchor(null)}
        onRename={() => setIsRenaming(true)}
      />
    </div>
  )
}
