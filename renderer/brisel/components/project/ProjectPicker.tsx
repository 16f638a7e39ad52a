import { useMemo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { useAct } from '../../../lib/use-act'
import {
  Command,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  Icon,
  Popover,
} from '../../../ui'
import {
  projectDisplayName,
  projectMatchesQuery,
  projectNameMatches,
} from '../../lib/project-names'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import { createProjectAndSelect } from '../../state/actions/projects'
import { projects } from '../../state/store/projects'
import { startNewProject } from './new-project'
import { ProjectButton } from './ProjectButton'
import './project-picker.css'

export interface ProjectPickerProps {
  readonly project: ProjectRecord | null
  readonly onChange: (project: ProjectRecord | null) => void
  /** Offers to choose none. Projects are then not made here. */
  readonly noneLabel?: string
  /** Given together, somebody else holds whether it is open. */
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean) => void
}

/** Finds the project of a new task, or makes it. */
export function ProjectPicker({ project, onChange, noneLabel, ...owner }: ProjectPickerProps) {
  const t = useTexts('projects')
  const [ownOpen, setOwnOpen] = useState(false)
  const { open = ownOpen, onOpenChange = setOwnOpen } = owner
  const close = () => onOpenChange(false)
  return (
    <Popover
      open={open}
      onOpenChange={onOpenChange}
      ariaLabel={t('projectPicker.choose')}
      className="project-picker"
      trigger={<ProjectButton project={project} noneLabel={noneLabel} />}
    >
      <PickerList
        project={project}
        noneLabel={noneLabel}
        onClose={close}
        onChange={(next) => {
          close()
          onChange(next)
        }}
      />
    </Popover>
  )
}

type Choice =
  | { readonly kind: 'project'; readonly project: ProjectRecord }
  | { readonly kind: 'none' | 'create' }

interface PickerListProps extends Omit<ProjectPickerProps, 'open' | 'onOpenChange'> {
  readonly onClose: () => void
}

function PickerList(props: PickerListProps) {
  const { project, onChange, noneLabel, onClose } = props
  const t = useTexts('projects')
  const [typed, setTyped] = useState('')
  const query = typed.trim()
  const { choices, isKnown } = useChoices(query, noneLabel !== undefined)
  const creating = useCreating(query, onChange)
  const choose = (choice: Choice) => {
    if (creating.isBusy) return
    if (choice.kind === 'project') onChange(choice.project)
    else if (choice.kind === 'none') onChange(null)
    else if (query !== '') void creating.create()
    else {
      onClose()
      void startNewProject({ isInline: true })
    }
  }
  const canCreate = noneLabel === undefined && !isKnown
  return (
    <Command<Choice>
      items={[{ items: choices }, { items: canCreate ? [{ kind: 'create' }] : [] }]}
      value={typed}
      mode="none"
      onValueChange={(next, { reason }) => {
        if (reason === 'item-press') return
        setTyped(next)
        creating.setError('')
      }}
    >
      <CommandInput
        leading={<Icon of="search" size={14} />}
        placeholder={t(
          noneLabel === undefined ? 'projectPicker.searchOrCreate' : 'projectPicker.searchProjects',
        )}
        spellCheck={false}
        disabled={creating.isBusy}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || typed === '') return
          event.stopPropagation()
          setTyped('')
        }}
      />
      <CommandList<{ readonly items: readonly Choice[] }>>
        {({ items }, at) => (
          <CommandGroup key={at} items={items}>
            {(choice: Choice) => (
              <CommandItem key={keyOf(choice)} value={choice} onClick={() => choose(choice)}>
                <ChoiceRow
                  choice={choice}
                  query={query}
                  noneLabel={noneLabel}
                  isChosen={
                    choice.kind === 'project'
                      ? choice.project.name === project?.name
                      : choice.kind === 'none' && !project
                  }
                  isBusy={creating.isBusy}
                />
              </CommandItem>
            )}
          </CommandGroup>
        )}
      </CommandList>
      {choices.length === 0 && !canCreate && (
        <p className="project-picker-note">
          {query ? t('projectPicker.noMatch', { query }) : t('projectPicker.noProjects')}
        </p>
      )}
      {creating.error && (
        <p className="project-picker-note is-error" role="alert">
          {creating.error}
        </p>
      )}
    </Command>
  )
}

const keyOf = (choice: Choice): string =>
  choice.kind === 'project' ? `project ${choice.project.name}` : choice.kind

/** The one of just that name comes first: Enter takes it. */
function useChoices(query: string, hasNone: boolean) {
  const all = useStore(projects)
  return useMemo(() => {
    const found = all.filter(
      (one) => isRunnableProject(one) && (query === '' || projectMatchesQuery(one, query)),
    )
    const isExact = (one: ProjectRecord) => query !== '' && projectNameMatches(one, query)
    const choices: readonly Choice[] = [
      ...(hasNone && query === '' ? [{ kind: 'none' } as const] : []),
      ...found
        .toSorted((one, other) => Number(isExact(other)) - Number(isExact(one)))
        .map((one) => ({ kind: 'project', project: one }) as const),
    ]
    return { choices, isKnown: all.some(isExact) }
  }, [all, query, hasNone])
}

function useCreating(name: string, onCreated: (project: ProjectRecord) => void) {
  const t = useTexts('projects')
  const { run, ...act } = useAct()
  const create = () =>
    run(
      async () => onCreated(await createProjectAndSelect({ name, isInline: true })),
      t('projectPicker.couldNotCreate'),
    )
  return { create, ...act }
}

interface ChoiceRowProps {
  readonly choice: Choice
  readonly query: string
  readonly noneLabel?: string
  readonly isChosen: boolean
  readonly isBusy: boolean
}

function ChoiceRow({ choice, query, noneLabel, isChosen, isBusy }: ChoiceRowProps) {
  const t = useTexts('projects')
  if (choice.kind === 'create') {
    return (
      <>
        <Icon of="plus" size={14} />
        <span className="option-text cut project-picker-create">
          {isBusy && t('projectPicker.creating')}
          {!isBusy && query === '' && t('projectPicker.newProject')}
          {!isBusy && query !== '' && (
            <>
              {t('projectPicker.createPrefix')}{' '}
              <b>{t('projectPicker.quotedName', { name: query })}</b>
            </>
          )}
        </span>
      </>
    )
  }
  return (
    <>
      <Icon of={choice.kind === 'project' ? 'folder' : 'minus'} size={14} />
      <span className="option-text cut">
        {choice.kind === 'project' ? projectDisplayName(choice.project) : noneLabel}
      </span>
      {isChosen && <Icon of="check" size={12} />}
    </>
  )
}
