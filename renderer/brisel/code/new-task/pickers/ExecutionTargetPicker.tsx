/*
 * Draws the menu in which a person picks the computer that runs a task. The caller owns the chosen
 * id and the list. Each computer becomes a row, and a last, disabled row stands for the hosted
 * choice. This computer's row is built apart from the others, since nothing blocks it here, while
 * another computer's row can be blocked by being offline, by a local folder or by missing
 * capability.
 */
import { useTexts, type Translate } from '../../../../lib/i18n'
import { Icon, Select, type SelectOption } from '../../../../ui'
import type { CodeComputer } from '../../../api/coding/records/computers'
import { isThisComputer } from './use-execution-targets'

/**
 * Value of the disabled row. It shares one menu with computer ids, so it must differ from any of
 * them.
 */
const HOSTED = '__verdile_cloud__'

interface ExecutionTargetPickerProps {
  readonly computers: readonly CodeComputer[]
  readonly value: string | null
  readonly onValueChange: (computerId: string) => void
  readonly disabled: boolean
  readonly loading?: boolean
  /** A folder of this computer can be worked on nowhere else. */
  readonly isLocalOnly?: boolean
  /** Missing where nobody asked which can do the task. */
  readonly capableIds?: readonly string[]
  readonly onOpen: () => void
}

/** The computer that does a task. */
export function ExecutionTargetPicker(props: ExecutionTargetPickerProps) {
  const { computers, value, onValueChange, disabled, loading, onOpen } = props
  const t = useTexts('code')
  // The first match wins and is compared by reference below. A second record that also passes
  // isThisComputer would be drawn as an ordinary row.
  const own = computers.find(isThisComputer)
  return (
    <Select
      variant="quiet"
      ariaLabel={t('executionTarget.runOn')}
      menuMinWidth={280}
      placeholder={t('executionTarget.thisComputer')}
      disabled={disabled || computers.length === 0}
      loading={loading}
      value={value ?? own?.id ?? ''}
      options={[
        {
          group: t('executionTarget.computers'),
          options: computers.map((computer) =>
            computer === own ? ownRow(t, computer) : otherRow(t, computer, props),
          ),
        },
        { separator: true },
        {
          value: HOSTED,
          label: 'Verdile Cloud',
          description: t('executionTarget.cloudDescription'),
          meta: t('executionTarget.comingSoon'),
          icon: <Icon of="cloud" size={14} />,
          disabled: true,
        },
      ]}
      onValueChange={onValueChange}
      onOpenChange={(isOpen) => {
        if (isOpen) onOpen()
      }}
    />
  )
}

const PLATFORMS: ReadonlyMap<string, string> = new Map([
  ['darwin', 'macOS'],
  ['windows', 'Windows'],
])
/**
 * Any platform missing from the map, 'linux' included, reads as Linux.
 */
const platformOf = ({ capabilities }: CodeComputer): string =>
  PLATFORMS.get(capabilities.platform) ?? 'Linux'

const computerIcon = <Icon of="computer" size={14} />

const ownRow = (t: Translate<'code'>, computer: CodeComputer): SelectOption => ({
  value: computer.id,
  label: t('executionTarget.thisComputer'),
  description: t('executionTarget.readyNow', { platform: platformOf(computer) }),
  icon: computerIcon,
})

function otherRow(
  t: Translate<'code'>,
  computer: CodeComputer,
  { isLocalOnly = false, capableIds }: ExecutionTargetPickerProps,
): SelectOption {
  const { id, name, status, active_run_count: count } = computer
  const platform = platformOf(computer)
  const isOnline = status === 'online'
  // Without capableIds nobody has asked, so the computer counts as capable. An empty list is an
  // answer, and rules out each of the other computers.
  const isCapable = capableIds?.includes(id) ?? true
  const state = () => {
    if (!isOnline) return t('executionTarget.offline', { platform })
    return count > 0
      ? t('executionTarget.activeTasks', { platform, count })
      : t('executionTarget.ready', { platform })
  }
  // Gives the one reason shown beside a blocked row. Offline comes first and returns nothing,
  // because the description already says it; then the local folder, then capability. A computer
  // that is online but not in capableIds, with isLocalOnly unset, gets the localResources text.
  const obstacle = () => {
    if (!isOnline) return undefined
    if (isLocalOnly) return t('executionTarget.localFolder')
    return isCapable ? undefined : t('newTask.localResources')
  }
  return {
    value: id,
    label: name,
    description: state(),
    meta: obstacle(),
    icon: computerIcon,
    disabled: isLocalOnly || !isOnline || !isCapable,
  }
}
