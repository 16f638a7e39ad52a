/*
 * Shows one checkbox for each connection that useConnectors returns, ticked while the runs of the
 * schedule may use it. The form stores the opposite, a list of what is disabled, so the ticks are
 * worked out anew in each render and a click hands a whole new list to onChange. No state is kept
 * here.
 */
import { CUSTOM_MCP_ENGINE } from '../../../../shared/custom-mcp'
import { useTexts } from '../../../lib/i18n'
import { Checkbox } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import { describeConnection } from '../../lib/connection-identity'
import { useConnectors } from '../../state/data/connections'
import { isConnectionDisabled, toggleDisabledConnection } from './disabled-connections'
import type { ScheduleForm } from './schedule-form'
import './schedule-task.css'

interface ConnectionChoicesProps {
  readonly form: ScheduleForm
  readonly onChange: (change: Partial<ScheduleForm>) => void
}

/** An added server's own name is a number that only the app knows. */
const namesOf = (one: SavedConnection) =>
  one.engine === CUSTOM_MCP_ENGINE
    ? describeConnection(one)
    : { title: one.name, subtitle: one.display_name ?? one.engine }

/** What its runs may use. */
export function ConnectionChoices({ form, onChange }: ConnectionChoicesProps) {
  const t = useTexts('projects')
  // The full list goes into both helpers: an entry with a database id falls back to matching by
  // name only when no connection of its engine has that id.
  const all = useConnectors()
  const disabled = form.disabledConnections
  // Without connections the whole field is left out, legend included. Entries in the form's
  // disabled list stay as they are.
  if (all.length === 0) return null
  return (
    <fieldset className="field">
      <legend className="field-label">{t('scheduleTaskModal.connections')}</legend>
      <div className="schedule-connections">
        {all.map((one) => {
          const { title, subtitle } = namesOf(one)
          return (
            // The label is what it says beside the box.
            // oxlint-disable-next-line jsx-a11y/label-has-associated-control
            <label key={`${one.engine} ${one.name}`}>
              <Checkbox
                size="sm"
                checked={!isConnectionDisabled(disabled, one, all)}
                onCheckedChange={(isAllowed) =>
                  onChange({
                    disabledConnections: toggleDisabledConnection(disabled, one, isAllowed, all),
                  })
                }
              />
              <span className="cut">{title}</span>
              <span className="schedule-engine cut">{subtitle}</span>
            </label>
          )
        })}
      </div>
    </fieldset>
  )
}
