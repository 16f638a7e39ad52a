/*
 * Lists the accounts offered to a project as checkboxes, or a note and a way to connect one if
 * there are none. It keeps no state: `selected` and `required` hold keys as `connectionKey` writes
 * them, and a click hands the whole new selection to `onChange`. Buttons that lead to the
 * connectors are drawn only where the caller can open them.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Checkbox, Icon } from '../../../../ui'
import { accountLabel, providerLabel } from '../../links/work-links'
import { connectionKey, type OfferedConnection } from './project-form'
import './project-settings.css'

interface ProjectConnectedToolsProps {
  readonly connections: readonly OfferedConnection[]
  readonly selected: readonly string[]
  /** Those that a repository is cloned with. */
  readonly required: readonly string[]
  /**
   * Gets a new array each time: without the key that was unticked, or with the new one at its end.
   * `selected` itself is not changed.
   */
  readonly onChange: (selected: readonly string[]) => void
  readonly onOpenConnectors?: () => void
}

/** The accounts that a project's tasks may use. */
export function ProjectConnectedTools(props: ProjectConnectedToolsProps) {
  const { connections, selected, required, onChange, onOpenConnectors } = props
  const t = useTexts('code')
  if (connections.length === 0) {
    return (
      <div className="setup-empty">
        <p>{t('projectConnectedTools.empty')}</p>
        {onOpenConnectors && (
          <Button size="sm" onClick={onOpenConnectors}>
            {t('projectConnectedTools.open')}
          </Button>
        )}
      </div>
    )
  }
  return (
    <>
      <ul className="setup-choices">
        {connections.map((connection) => {
          // The one form in which an account is compared with `selected` and `required`, so all
          // three have to come from `connectionKey`.
          const key = connectionKey(connection.engine, connection.name)
          const isChosen = selected.includes(key)
          // Being required locks a box only once it is ticked. One that is required but not chosen
          // can still be ticked, and after that it can't be taken back here.
          const isRequired = required.includes(key)
          // A lost account is locked whether ticked or not, and keeps its tick until it is
          // connected again. An account without a status counts as usable.
          const isLost = ['needs_reconnect', 'missing'].includes(connection.status ?? '')
          return (
            <li key={key}>
              <Checkbox
                aria-label={accountLabel(connection)}
                checked={isChosen}
                disabled={isLost || (isRequired && isChosen)}
                onCheckedChange={() =>
                  onChange(isChosen ? selected.filter((one) => one !== key) : [...selected, key])
                }
              />
              <span className="cut grow">
                <b>{accountLabel(connection)}</b>
                <small>
                  {providerLabel(connection.engine)}
                  {isRequired && t('projectConnectedTools.usedByRepository')}
                </small>
              </span>
              {isLost && onOpenConnectors && (
                <Button size="xs" onClick={onOpenConnectors}>
                  {t('projectConnectedTools.reconnect')}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
      {onOpenConnectors && (
        <Button className="setup-more" variant="subtle" size="sm" onClick={onOpenConnectors}>
          <Icon of="link" size={14} />
          {t('projectConnectedTools.manage')}
        </Button>
      )}
    </>
  )
}
