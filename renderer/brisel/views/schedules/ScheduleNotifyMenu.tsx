/*
 * Offers two checkboxes, for failed and for successful runs. Marks are drawn from the choices the
 * hook returns, and a press sends only the one that was flipped, leaving the other out of the
 * change.
 */
import { requestNotificationPermission } from '../../../lib/page/desktop-notifications'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Menu, type MenuEntry } from '../../../ui'
import {
  changeNotifyChoices,
  useNotifyChoices,
  type NotifyChoices,
} from '../../state/schedules/notify-choices'
import '../../components/collection/collection.css'

/** Which runs the person wants to hear of. Nothing where the server can't keep that. */
export function ScheduleNotifyMenu() {
  const t = useTexts('projects')
  const choices = useNotifyChoices()
  if (!choices) return null
  const entryOf = (name: keyof NotifyChoices): MenuEntry => ({
    id: name,
    label: t(`scheduleNotifyMenu.${name}`),
    icon: choices[name] ? <Icon of="check" size={14} /> : <span className="filter-no-mark" />,
    role: 'menuitemcheckbox',
    aria: { 'aria-checked': choices[name] },
    keepOpen: true,
    onClick: () => {
      // Asked for only when a choice is being turned on, and from within the click, since browsers
      // may want a user gesture for it. It isn't awaited, so the choice is sent whatever the
      // person answers.
      if (!choices[name]) void requestNotificationPermission()
      void changeNotifyChoices({ [name]: !choices[name] })
    },
  })
  const label = t('scheduleNotifyMenu.label')
  return (
    <Menu
      width={220}
      align="end"
      ariaLabel={label}
      items={[
        { heading: t('scheduleNotifyMenu.heading') },
        entryOf('failed'),
        entryOf('succeeded'),
      ]}
      trigger={
        <Button variant="subtle">
          <Icon of="bell" size={14} />
          {label}
        </Button>
      }
    />
  )
}
