/*
 * Keeps the list of work items linked to a task and adds new ones. A link, typed or chosen in the
 * picker, is parsed, matched to an account, made available to the project and then read; the
 * finished source goes to the caller, who owns the list. While this runs, adding and removing are
 * off and the caller is told. A failure returns to the picker as text.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { useStore } from '../../../../lib/store'
import { Button, Icon, IconButton } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject } from '../../../api/coding/records/projects'
import type { SourceContext } from '../../../api/coding/records/session'
import { savedConnections } from '../../../state/data/connections'
import { loadCodeProjects } from '../../data/use-code-projects'
import {
  connectionsFromIntegrations,
  matchConnection,
  parseIssueLink,
  providerLabel,
  sourceContextLabel,
  sourceContextMeta,
  type WorkConnection,
} from '../../links/work-links'
import { WorkItemPicker } from './WorkItemPicker'
import './sources.css'

interface TaskSourceLinksProps {
  readonly project: CodeProject | null
  readonly sources: readonly SourceContext[]
  readonly onChange: (sources: readonly SourceContext[]) => void
  readonly onOpenConnectors?: () => void
  /** Work is being read: the task cannot begin without it. */
  readonly onAddingChange: (isAdding: boolean) => void
  readonly busy: boolean
}

/** The issues and pull requests that a task is about. Draw it anew for each project. */
export function TaskSourceLinks(props: TaskSourceLinksProps) {
  const { sources, onChange, busy } = props
  const t = useTexts('code')
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [error, setError] = useState('')
  const accounts = connectionsFromIntegrations(useStore(savedConnections) ?? [])
  // Called at the end of each attempt: an empty problem closes the picker, any other opens it with
  // the text. Closing the picker by hand does not stop a read in progress, so a later failure
  // opens it again.
  const { isAdding, add } = useAdding(props, accounts, (problem) => {
    setError(problem)
    setIsOpen(problem !== '')
    // The list that had the focus goes, and the button can take it only then.
    if (!problem) requestAnimationFrame(() => button.current?.focus())
  })
  const close = () => {
    setIsOpen(false)
    setError('')
    button.current?.focus()
  }
  // Removing is off while a read runs, because add() builds the next list from the sources it
  // started with and would bring a removed one back.
  const isOff = busy || isAdding
  return (
    <div className="task-sources">
      {sources.length > 0 && (
        <ul aria-label={t('taskSourceLinks.linkedAriaLabel')}>
          {sources.map((source) => {
            const label = sourceContextLabel(source)
            return (
              <li key={`${source.provider} ${source.url}`}>
                <span className="task-source-note">{providerLabel(source.provider)}</span>
                <b>{label}</b>
                <span className="grow cut" title={source.title}>
                  {source.title}
                </span>
                <span className="task-source-note">{sourceContextMeta(source)}</span>
                <IconButton
                  of="close"
                  size="xs"
                  label={t('taskSourceLinks.remove', { label })}
                  disabled={isOff}
                  onClick={() => onChange(sources.filter(({ url }) => url !== source.url))}
                />
              </li>
            )
          })}
        </ul>
      )}
      <Button
        ref={button}
        variant="subtle"
        size="xs"
        disabled={isOff && !isOpen}
        aria-expanded={isOpen}
        onClick={() => (isOpen ? close() : setIsOpen(true))}
      >
        <Icon of="link" size={14} />
        {t(sources.length > 0 ? 'taskSourceLinks.addAnother' : 'taskSourceLinks.add')}
      </Button>
      {isOpen && (
        <WorkItemPicker
          projectId={props.project?.id ?? null}
          accounts={accounts}
          isAdding={isAdding}
          busy={isOff}
          error={error}
          onError={setError}
          onAdd={(link, account) => void add(link, account)}
          onOpenConnectors={props.onOpenConnectors}
          onClose={close}
        />
      )}
    </div>
  )
}

/** Reads the work behind a link, with an account that may. */
function useAdding(
  { project, sources, onChange, onAddingChange, busy }: TaskSourceLinksProps,
  accounts: readonly WorkConnection[],
  onEnd: (problem: string) => void,
) {
  const t = useTexts('code')
  const [isAdding, setIsAdding] = useState(false)
  // Tells add() after each wait whether the component is still mounted, so that work for a former
  // project does not reach the present one.
  const isThere = useRef(true)
  // Lets the cleanup call the latest callback without listing it as a dependency. As a dependency,
  // a new callback would run the cleanup and report the end of a read that still goes on.
  const tell = useEffectEvent(onAddingChange)
  useEffect(() => {
    // Set here and not just in useRef, since React's Strict Mode runs the cleanup and then the
    // effect again in development, which would leave it false.
    isThere.current = true
    return () => {
      isThere.current = false
      // A read cut off by unmounting skips its own report in add(), so the caller is released
      // here.
      tell(false)
    }
  }, [])

  /** The task's agent uses the accounts of its project. */
  const ensureProjectConnection = async (account: WorkConnection) => {
    const { provider, name } = account
    if (!project) return
    // As it is now: others add accounts, too.
    const { connections: known } = await codingApi.project(project.id)
    if (known.some((one) => one.provider === provider && one.name === name)) return
    await codingApi.updateProject(project.id, { connections: [...known, account] })
    // Brings the shared list of projects up to date with the account just added.
    await loadCodeProjects(project.id)
  }
  // Problems found before the read, a bad link or no account, end at once and never set isAdding.
  // The project gets its connection before the source is read, and keeps it even if that read
  // fails.
  const add = async (text: string, accountName: string | undefined) => {
    if (busy || isAdding) return
    const link = parseIssueLink(text.trim())
    if (!link) return onEnd(t('taskSourceLinks.invalidLink'))
    // The named account is tried first. When it does not match, the link is matched without a
    // name, so a link to another service still finds its account.
    const account = matchConnection(accounts, link, accountName) ?? matchConnection(accounts, link)
    if (!account) {
      return onEnd(t('taskSourceLinks.chooseAccount', { provider: providerLabel(link.provider) }))
    }
    setIsAdding(true)
    onAddingChange(true)
    try {
      await ensureProjectConnection(account)
      const request = { ...link, connection_name: account.name }
      const source = await codingApi.readSourceContext(project?.id ?? null, request)
      if (!isThere.current) return
      // Matching by url means linking the same item twice replaces the old copy with the fresh one
      // and moves it to the end.
      onChange([...sources.filter(({ url }) => url !== source.url), source])
      onEnd('')
    } catch (failure) {
      if (isThere.current) onEnd(messageOf(failure, t('taskSourceLinks.loadFailed')))
    } finally {
      // After unmounting, the cleanup has already reported false; a second report could end the
      // waiting of a component drawn since.
      if (isThere.current) {
        setIsAdding(false)
        onAddingChange(false)
      }
    }
  }
  return { isAdding, add }
}
