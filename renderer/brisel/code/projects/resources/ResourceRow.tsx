/*
 * Draws one resource of a project as a row that unfolds to its fields. Folded, it tells the name,
 * a summary, the place and where tasks can work; unfolded, it offers the base branch of a
 * repository and a command line for each phase. No input is kept here: the branch goes up as a
 * changed resource through `onChange`, while command texts go up through `onCommandChange` and
 * come back in `drafts`. They stay plain text until `withCommands` splits them.
 */
import { Collapsible } from '@base-ui/react/collapsible'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon, IconButton, Input } from '../../../../ui'
import type { CodeComputer } from '../../../api/coding/records/computers'
import type {
  CodeProjectResource,
  ResourceAvailability,
} from '../../../api/coding/records/projects'
import { commandText, PHASES, type CommandDrafts, type Phase } from './commands'
import { resourceLocation } from './resource-identity'
import '../settings/project-settings.css'
import './resources.css'

interface ResourceRowProps {
  readonly resource: CodeProjectResource
  readonly computers: readonly CodeComputer[]
  /**
   * Undefined where nothing is known of the resource.
   */
  readonly availability: ResourceAvailability | undefined
  readonly drafts: CommandDrafts
  readonly onChange: (resource: CodeProjectResource) => void
  readonly onRemove: () => void
  /**
   * Takes the id of the resource, unlike `onRemove`, which the editor has already bound to this
   * row.
   */
  readonly onCommandChange: (resourceId: string, phase: Phase, text: string) => void
}

/** Examples of what is started, the same in all languages. */
const EXAMPLES = { setup: 'npm install', validate: 'npm test', run: 'npm run dev' } as const

/** One folder or repository of a project. It opens to say what is started in it. */
export function ResourceRow(props: ResourceRowProps) {
  const { resource, drafts, onChange, onRemove, onCommandChange } = props
  const t = useTexts('code')
  const isRepository = resource.kind === 'repository'
  const place = resourceLocation(resource)
  // `commandText` prefers a draft to the saved command, so the summary follows the typing: once
  // the `run` field is cleared, that word goes from the row.
  const phases = PHASES.filter((phase) => commandText(drafts, resource, phase).trim() !== '')
  // A repository on `main` with commands for setup and run gives `main · setup · run`.
  // `filter(Boolean)` drops the `false` of a folder and a branch that isn't set, so no separator
  // stands alone.
  const summary = [isRepository && resource.default_branch, ...phases].filter(Boolean).join(' · ')
  // The remove button stands beside the trigger, not in it, as a button must not hold another and
  // a click would also unfold the row. An emptied branch field goes up as undefined, so that an
  // unset branch has one form only.
  return (
    <Collapsible.Root render={<li />} className="project-resource">
      <Collapsible.Trigger className="setup-row">
        <Icon of={isRepository ? 'code' : 'folder'} />
        <span className="cut">
          <b>{resource.name}</b>
          {summary && <span className="setup-row-note">{summary}</span>}
        </span>
        <Availability {...props} />
        <Icon of="chevRight" size={12} />
        <code className="setup-row-second cut" title={place}>
          {place}
        </code>
      </Collapsible.Trigger>
      <IconButton
        of="close"
        size="xs"
        label={t('projectResources.removeAriaLabel', { name: resource.name })}
        tooltip={t('projectResources.remove')}
        onClick={onRemove}
      />
      <Collapsible.Panel className="collapsible-panel">
        <div className="resource-fields">
          {isRepository && (
            <label className="resource-line">
              {t('projectResources.baseBranch')}
              <Input
                size="sm"
                variant="mono"
                spellCheck={false}
                placeholder={t('projectResources.baseBranchPlaceholder')}
                value={resource.default_branch}
                onChange={(branch) =>
                  onChange({ ...resource, default_branch: branch || undefined })
                }
              />
            </label>
          )}
          <p className="resource-heading">
            {t('projectResources.commands')} <span>{t('projectResources.optional')}</span>
          </p>
          {PHASES.map((phase) => (
            <label key={phase} className="resource-line">
              {t(`projectResources.${phase}`)}
              <Input
                size="sm"
                variant="mono"
                spellCheck={false}
                aria-label={t(`projectResources.${phase}AriaLabel`)}
                placeholder={EXAMPLES[phase]}
                value={commandText(drafts, resource, phase)}
                onChange={(text) => onCommandChange(resource.id, phase, text)}
              />
            </label>
          ))}
        </div>
      </Collapsible.Panel>
    </Collapsible.Root>
  )
}

/** Where tasks can work in it. */
function Availability({ resource, computers, availability }: ResourceRowProps) {
  const t = useTexts('code')
  // Undefined for a resource that is tied to no computer, and for a computer that isn't in the
  // list.
  const computer = computers.find(({ id }) => id === resource.computer_id)
  const isOffline = availability?.status === 'offline'
  const words = () => {
    // Asked first, since being offline outweighs the rest: even a repository with an address then
    // shows as offline.
    if (isOffline) {
      return computer
        ? t('projectResources.status.offline', { computer: computer.name })
        : t('projectResources.status.computerOffline')
    }
    // A repository with an address can be cloned wherever a task runs. One that has only a local
    // path goes on to the words about a single computer, as a folder does.
    if (resource.kind === 'repository' && resource.source_url) {
      return t('projectResources.status.anyComputer')
    }
    // Only another computer is called by its name. The local one, and one that wasn't found, give
    // the words for this computer.
    return computer && !computer.is_local
      ? t('projectResources.status.only', { computer: computer.name })
      : t('projectResources.status.onlyThisComputer')
  }
  return <span className={cx('resource-place', isOffline && 'is-offline')}>{words()}</span>
}
