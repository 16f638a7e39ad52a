/*
 * Works out the one button that the frame offers for the look, and draws it. Settings and the
 * organisation's lock go into displayToggleMode, whose answer picks label, icon and click handler.
 * DisplayEntry only draws that result, and other places can use the hook without its button.
 */
import { displayToggleMode, nextDisplayStyle, switchStyleLabel } from '../../lib/display-styles'
import { useTexts } from '../../lib/i18n'
import { flipTheme, look, setSkin } from '../../lib/look/look'
import { useStore } from '../../lib/store'
import { IconButton, type IconName } from '../../ui'
import { settings } from '../state/data/settings'
import { openDisplaySettings } from '../components/shell/open-dialogs'
import '../components/shell/app-shell.css'

interface Entry {
  readonly label: string
  readonly icon: IconName
  readonly onClick: () => void
}

/** What the frame offers to change the look. Null where everything is decided by others. */
export function useDisplayEntry(): Entry | null {
  const t = useTexts('app')
  const { theme, skin, lockedByOrg } = useStore(look)
  const { showThemeToggle, show8bitToggle } = useStore(settings)
  // Only an explicit false hides a toggle. A setting that is still undefined counts as shown.
  const shown = {
    showThemeToggle: showThemeToggle !== false,
    show8bitToggle: show8bitToggle !== false,
  }
  switch (displayToggleMode(shown, lockedByOrg)) {
    case 'menu':
      return {
        label: t('display.settings'),
        icon: 'palette',
        onClick: () => void openDisplaySettings(),
      }
    case 'theme':
      // The icon shows where the click leads: a sun while the theme is dark.
      return {
        label: t('display.toggleTheme'),
        icon: theme === 'dark' ? 'sun' : 'moon',
        onClick: flipTheme,
      }
    case 'style':
      return {
        label: switchStyleLabel(skin),
        icon: 'gamepad',
        onClick: () => setSkin(nextDisplayStyle(skin)),
      }
    // There is no default, so a new mode needs a case of its own.
    case null:
      return null
  }
}

export function DisplayEntry() {
  const entry = useDisplayEntry()
  if (!entry) return null
  return (
    <IconButton
      of={entry.icon}
      size="sm"
      iconSize={16}
      className="display-entry"
      label={entry.label}
      tooltipSide="left"
      onClick={entry.onClick}
    />
  )
}
