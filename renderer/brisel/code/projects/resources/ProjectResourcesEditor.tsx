/*
 * Shows the folders and repositories of a project as rows, and below them the ways to add another.
 * It holds no resources itself: additions, changes and removals go up through the callbacks, and
 * the new list comes back as `resources`. While that list is empty, two large cards offer a folder
 * or a repository; afterwards two smaller buttons do, if several are allowed. Its own state is
 * whether the repository picker is open, with a ref to the button that opens it, so that the focus
 * can return there.
 */
import { useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Card, Icon, type IconName } from '../../../../ui'
import type { CodeComputer } from '../../../api/coding/records/computers'
import type {
  CodeProjectResource,
  GitHubRepository,
  ResourceAvailability,
} from '../../../api/coding/records/projects'
import type { SavedConnection } from '../../../api/connections/connectors'
import type { CommandDrafts, Phase } from './commands'
import { GitHubRepositoryPicker } from './GitHubRepositoryPicker'
import { ResourceRow } from './ResourceRow'
import { useAddResource } from './use-add-resource'
import './resources.css'

export interface ProjectResourcesEditorProps {
  readonly resources: readonly CodeProjectResource[]
  readonly computers: readonly CodeComputer[]
  /**
   * Matched to a resource by `resource_id`. A resource without an entry hands undefined to its
   * row, which doesn't count that as offline.
   */
  readonly availability: readonly ResourceAvailability[]
  /**
   * Texts of the command fields that are not saved yet. The rows show them in place of the saved
   * commands.
   */
  readonly commandDrafts: CommandDrafts
  readonly connections: readonly SavedConnection[]
  /** A project that is not there yet begins with one. */
  readonly allowMultiple: boolean
  readonly onAdd: (resource: CodeProjectResource) => void
  readonly onChange: (resource: CodeProjectResource) => void
  readonly onRemove: (id: string) => void
  readonly onCommandChange: (resourceId: string, phase: Phase, text: string) => void
  /**
   * Also called with an empty string after an addition that worked, which clears an earlier
   * message.
   */
  readonly onError: (error: string) => void
  readonly onOpenConnectors?: () => void
}

/** Where the tasks of a project get their code. */
export function ProjectResourcesEditor(props: ProjectResourcesEditorProps) {
  const { resources, computers, availability, connections, allowMultiple, onAdd } = props
  const [isPickerOpen, setIsPickerOpen] = useState(false)
  // Shared by the cards and the smaller buttons, of which at most one set is drawn. Whichever
  // repository button is mounted fills it, and it is null when neither set is there.
  const opener = useRef<HTMLElement>(null)
  const { isAddingFolder, addFolder, addRepository } = useAddResource({
    resources,
    add: onAdd,
    onError: props.onError,
  })
  // Waiting for the next frame lets React draw the new state first. By then `opener` points to the
  // button that took the old one's place, or to nothing if only one resource is allowed, and then
  // the focus is left alone.
  const closePicker = () => {
    setIsPickerOpen(false)
    // With the first repository, the button that opened the list has gone.
    requestAnimationFrame(() => opener.current?.focus())
  }
  // A refused address leaves the picker open, so that it can be corrected. A choice from the list
  // passes the whole record as `picked`, from which `addRepository` takes the branch and the
  // account.
  const add = (address: string, picked?: GitHubRepository) => {
    if (addRepository(address, picked)) closePicker()
  }
  // One description of the two ways serves both sets of buttons, which add their own texts. The
  // order here is the order on the screen.
  const ways: readonly Way[] = [
    {
      kind: 'folder',
      icon: 'folder',
      isBusy: isAddingFolder,
      // `void` drops the promise: the progress shows through `isAddingFolder`, and a new folder
      // arrives through `onAdd`.
      onClick: () => void addFolder(),
    },
    { kind: 'repository', icon: 'code', onClick: () => setIsPickerOpen(!isPickerOpen) },
  ]
  return (
    <>
      {resources.length > 0 && (
        <ul className="project-resources">
          {resources.map((resource) => (
            <ResourceRow
              key={resource.id}
              resource={resource}
              computers={computers}
              availability={availability.find(({ resource_id: id }) => id === resource.id)}
              drafts={props.commandDrafts}
              onChange={props.onChange}
              onRemove={() => props.onRemove(resource.id)}
              onCommandChange={props.onCommandChange}
            />
          ))}
        </ul>
      )}
      {resources.length === 0 && <FirstWays ways={ways} isOpen={isPickerOpen} opener={opener} />}
      {resources.length > 0 && allowMultiple && (
        <MoreWays ways={ways} isOpen={isPickerOpen} opener={opener} />
      )}
      {isPickerOpen && (resources.length === 0 || allowMultiple) && (
        <GitHubRepositoryPicker
          connections={connections}
          existingUrls={resources.flatMap(({ source_url: url }) => url ?? [])}
          onChoose={(repository) => add(repository.clone_url, repository)}
          onAddUrl={add}
          onOpenConnectors={props.onOpenConnectors}
          onClose={closePicker}
        />
      )}
    </>
  )
}

interface Way {
  readonly kind: 'folder' | 'repository'
  readonly icon: IconName
  /**
   * Left out for a repository, which is added without waiting. Both sets of buttons then take it
   * as false.
   */
  readonly isBusy?: boolean
  readonly onClick: () => void
}

interface WaysProps {
  readonly ways: readonly Way[]
  /** The list of repositories shows. */
  readonly isOpen: boolean
  /**
   * Given to the repository button only, as it is the one that opens a picker within this editor.
   */
  readonly opener: React.RefObject<HTMLElement | null>
}

/**
 * A label and a note for each kind. `as const` keeps them as exact text keys in pairs of fixed
 * length, so that both parts have a known type when they are taken apart.
 */
const FIRST_TEXTS = {
  folder: ['projectResources.chooseFolder', 'projectResources.runsOnThisComputer'],
  repository: ['projectResources.cloneRepository', 'projectResources.runsOnAnyComputer'],
} as const

/** How a project gets its first code. */
function FirstWays({ ways, isOpen, opener }: WaysProps) {
  const t = useTexts('code')
  return (
    <div className="resource-ways">
      {ways.map(({ kind, icon, isBusy = false, onClick }) => {
        // The card isn't disabled while it is busy. Instead `isBusy || onClick()` skips the click,
        // so nothing happens on a second one while the first folder is still being resolved.
        const [label, note] = FIRST_TEXTS[kind]
        return (
          <Card
            key={kind}
            as="button"
            interactive
            flat
            padding="none"
            ref={kind === 'repository' ? opener : undefined}
            aria-expanded={kind === 'repository' ? isOpen : undefined}
            aria-busy={isBusy || undefined}
            onActivate={() => isBusy || onClick()}
          >
            <Icon of={icon} size={20} />
            <b>{t(isBusy ? 'projectResources.adding' : label)}</b>
            <span>{t(note)}</span>
          </Card>
        )
      })}
    </div>
  )
}

const MORE_TEXTS = {
  folder: 'projectResources.addFolder',
  repository: 'projectResources.addRepository',
} as const

/**
 * The smaller form, for a project that has something already. The click goes on as it is, and the
 * busy state is left to `Button`. The cast is needed because `opener` is typed for any HTML
 * element, so that it also fits the cards.
 */
function MoreWays({ ways, isOpen, opener }: WaysProps) {
  const t = useTexts('code')
  return (
    <div className="resource-more">
      {ways.map(({ kind, icon, isBusy = false, onClick }) => (
        <Button
          key={kind}
          size="sm"
          busy={isBusy}
          ref={kind === 'repository' ? (opener as React.RefObject<HTMLButtonElement>) : undefined}
          aria-expanded={kind === 'repository' ? isOpen : undefined}
          onClick={onClick}
        >
          <Icon of={kind === 'folder' ? icon : 'plus'} size={14} />
          {t(isBusy ? 'projectResources.adding' : MORE_TEXTS[kind])}
        </Button>
      ))}
    </div>
  )
}
