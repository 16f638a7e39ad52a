/*
 * Shows the state of a project's playbook and lets the person check for updates, apply one, and
 * switch its items on or off. These three actions go through the local helper change, which runs a
 * request and passes the resulting status to onStatus. The status itself lives with the caller, so
 * the display moves on only when a new one comes back as a prop. Details, at the end, handles
 * opening the repository or its local copy apart from that.
 */
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Badge, Button, Callout, Checkbox, Collapsible, Icon } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject, PlaybookStatus } from '../../../api/coding/records/projects'
import { openFile } from '../../../state/actions/files'
import { openRepositoryLink } from '../../links/web-links'
import { DiffPatchView } from '../../session/diffs/DiffPatchView'
import { repositoryNameFromUrl } from '../resources/resource-identity'
import './project-settings.css'

interface TeamSetupProps {
  readonly projectId: string
  readonly playbook: NonNullable<CodeProject['playbook']>
  /**
   * Undefined as long as the caller has no status; the repository and branch can be shown even
   * then, as they come from the playbook.
   */
  readonly status: PlaybookStatus | undefined
  readonly onStatus: (status: PlaybookStatus) => void
}

/**
 * How many leading characters of a revision are displayed.
 */
const REVISION_LENGTH = 8

/** What a team keeps in a repository for all who work on the project. */
export function TeamSetup({ projectId, playbook, status, onStatus }: TeamSetupProps) {
  const t = useTexts('code')
  // One useAct serves all three requests, so while one runs both buttons show as busy and the
  // checkboxes are disabled. Its error is displayed in preference to the one in the status.
  const { isBusy, error, run } = useAct()
  // With these defaults a missing status looks like one without items or an update, which hides
  // both collapsible sections.
  const { items = [], diff, update_available: hasUpdate = false } = status ?? {}
  const enabled = items.filter((item) => item.enabled)
  // Takes a function rather than a promise, so that the request starts inside run. If it fails,
  // onStatus is not called and the status displayed before stays in place.
  const change = (ask: () => Promise<PlaybookStatus>, fallback: string) =>
    void run(async () => onStatus(await ask()), fallback)
  // A checkbox sends the full list of paths that should be enabled, not just its own. The filter
  // keeps each item's state but inverts the clicked one: with a and c on and b off, clicking b
  // sends a, b, c, while clicking a sends only c. An update without a diff gets a short text in
  // place of the patch, and can be applied all the same.
  return (
    <div className="team-setup">
      <div className="team-setup-head">
        <span className="setup-row">
          <Icon of="cube" />
          <span className="cut">
            <b>{repositoryNameFromUrl(playbook.repository)}</b>
            {hasUpdate && (
              <Badge variant="warning" size="xs">
                {t('projectSettings.teamSetup.updateAvailable')}
              </Badge>
            )}
          </span>
          <span className="setup-row-second">
            {t('projectSettings.teamSetup.summary', {
              branch: playbook.branch,
              count: enabled.length,
            })}
          </span>
        </span>
        <Button
          size="sm"
          busy={isBusy}
          onClick={() =>
            change(
              () => codingApi.refreshPlaybook(projectId),
              t('projectSettings.errors.checkTeamSetup'),
            )
          }
        >
          {t('projectSettings.teamSetup.checkForUpdates')}
        </Button>
      </div>
      {(error || status?.error) && <Callout variant="danger">{error || status?.error}</Callout>}
      {hasUpdate && (
        <Collapsible title={t('projectSettings.teamSetup.reviewUpdate')}>
          {diff ? (
            <DiffPatchView patch={diff} />
          ) : (
            <p>{t('projectSettings.teamSetup.newerRevision')}</p>
          )}
          <Button
            size="sm"
            busy={isBusy}
            onClick={() =>
              change(
                () => codingApi.applyPlaybook(projectId),
                t('projectSettings.errors.applyTeamSetup'),
              )
            }
          >
            {t('projectSettings.teamSetup.applyUpdate')}
          </Button>
        </Collapsible>
      )}
      {items.length > 0 && (
        <Collapsible
          title={t('projectSettings.teamSetup.includedGuidance')}
          meta={t('projectSettings.teamSetup.includedCount', {
            enabled: enabled.length,
            total: items.length,
          })}
        >
          <ul className="setup-choices is-tight">
            {items.map((item) => (
              <li key={item.path}>
                <Checkbox
                  aria-label={item.name}
                  checked={item.enabled}
                  disabled={isBusy}
                  onCheckedChange={() =>
                    change(
                      () =>
                        codingApi.setPlaybookItems(
                          projectId,
                          items
                            .filter((one) => one.enabled !== (one.path === item.path))
                            .map(({ path }) => path),
                        ),
                      t('projectSettings.errors.updateGuidance'),
                    )
                  }
                />
                <b className="cut grow">{item.name}</b>
                <span className="setup-choice-note">{item.kind}</span>
              </li>
            ))}
          </ul>
        </Collapsible>
      )}
      <Details playbook={playbook} status={status} />
    </div>
  )
}

function Details({ playbook, status }: Pick<TeamSetupProps, 'playbook' | 'status'>) {
  const t = useTexts('code')
  // Has its own useAct, so a failure to open the repository appears in this section and does not
  // make the update buttons busy.
  const open = useAct()
  // Without a status the optional chain ends in undefined, and an empty revision slices to an
  // empty string; in both cases the checking text is shown. The button for the local copy needs a
  // cache path, and opening that copy does not report into the error below.
  return (
    <Collapsible title={t('projectSettings.teamSetup.details')}>
      <dl className="team-setup-facts">
        <dt>{t('projectSettings.teamSetup.source')}</dt>
        <dd>{playbook.repository}</dd>
        <dt>{t('projectSettings.teamSetup.revision')}</dt>
        <dd>
          {status?.current_revision.slice(0, REVISION_LENGTH) ||
            t('projectSettings.teamSetup.checking')}
        </dd>
      </dl>
      <Button
        size="sm"
        onClick={() =>
          void open.run(
            () => openRepositoryLink(playbook.repository),
            t('projectSettings.errors.openRepository'),
          )
        }
      >
        {t('projectSettings.teamSetup.openSource')}
      </Button>
      {playbook.cache_path && (
        <Button size="sm" onClick={() => void openFile(playbook.cache_path)}>
          {t('projectSettings.teamSetup.openLocalCopy')}
        </Button>
      )}
      {open.error && <Callout variant="danger">{open.error}</Callout>}
    </Collapsible>
  )
}
