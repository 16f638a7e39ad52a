import { memo, useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, IconButton, isComposing, type AnchorRectangle } from '../../../ui'
import { haveSameFields } from '../../../lib/same-fields'
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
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
      <RailToggle />
    </header>
  )
}, isSameHeader)

function ProjectPath({ task }: ChatHeaderProps) {
  const t = useTexts('chat')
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

function TaskTitle({ task }: ChatHeaderProps) {
  const t = useTexts('chat')
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  const [isRenaming, setIsRenaming] = useState(false)
  const [keepsFocus, setKeepsFocus] = useState(false)
  const { isMobile } = useViewportBreakpoints()
  if (isRenaming) {
    return (
      <TitleField
        title={task.title}
        onDone={(title, isByKey) => {
          setIsRenaming(false)
          setKeepsFocus(isByKey)
          if (title) void renameTask(task.id, title)
        }}
      />
    )
  }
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

interface TitleFieldProps {
  readonly title: string
  /** With the new title, or null when it stays as it was. */
  readonly onDone: (title: string | null, isByKey: boolean) => void
}

function TitleField({ title, onDone }: TitleFieldProps) {
  const t = useTexts('shell')
  const [text, setText] = useState(title)
  const field = useRef<HTMLInputElement>(null)
  // The menu that asked for this gives the focus back first.
  useEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.select())
    return () => cancelAnimationFrame(frame)
  }, [])
  const next = text.trim()
  const changed = next !== '' && next !== title.trim() ? next : null
  const act = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (isComposing(event)) return
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // The key would go on to press what gets the focus now.
    event.preventDefault()
    onDone(event.key === 'Enter' ? changed : null, true)
  }
  return (
    <input
      ref={field}
      className="chat-title-field"
      aria-label={t('sidebar.renameTask')}
      value={text}
      onChange={({ target }) => setText(target.value)}
      onBlur={() => onDone(changed, false)}
      onKeyDown={act}
    />
  )
}
