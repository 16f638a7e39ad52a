/*
 * Draws the menu of workspace modes straight from WORKSPACE_MODES, so a mode added to that table
 * appears here without further work.
 */
import { useTexts } from '../../../../lib/i18n'
import { Select } from '../../../../ui'
import { isWorkspaceMode, WORKSPACE_MODES, type WorkspaceMode } from './workspace-modes'

interface WorkspaceModePickerProps {
  readonly value: WorkspaceMode
  readonly onValueChange: (mode: WorkspaceMode) => void
  readonly disabled: boolean
}

export function WorkspaceModePicker(props: WorkspaceModePickerProps) {
  const { value, onValueChange, disabled } = props
  const t = useTexts('code')
  return (
    <Select
      variant="quiet"
      ariaLabel={t('workspaceMode.selectAriaLabel')}
      menuLabel={t('workspaceMode.menuLabel')}
      menuMinWidth={300}
      disabled={disabled}
      value={value}
      options={WORKSPACE_MODES.map((mode) => ({
        value: mode.value,
        label: t(mode.label),
        description: t(mode.title),
      }))}
      onValueChange={(next) => {
        // The menu hands back a value that the guard narrows to WorkspaceMode; anything outside
        // the table is dropped without telling the caller.
        if (isWorkspaceMode(next)) onValueChange(next)
      }}
    />
  )
}
