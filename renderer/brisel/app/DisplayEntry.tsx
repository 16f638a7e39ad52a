import { displayToggleMode, nextDisplayStyle, switchStyleLabel } from '../../lib/display-styles'
import { useTexts } from '../../lib/i18n'
import { useStore } from '../../lib/store'
import { flipTheme, theme } from '../../lib/theme'
import { IconButton, type IconName } from '../../ui'
import { displayStyle, setDisplayStyle } from './boot/appearance'
import { settings } from './data/settings'
import { displaySettingsOpen } from './store/frame'

interface Entry {
  readonly label: string
  readonly icon: IconName
  readonly onClick: () => void
}

/** What the frame offers to change the look. Null where everything is decided by others. */
export function useDisplayEntry(): Entry | null {
  const t = useTexts('app')
  const isDark = useStore(theme) === 'dark'
  const style = useStore(displayStyle)
  const { showThemeToggle, show8bitToggle } = useStore(settings)
  const shown = {
    showThemeToggle: showThemeToggle !== false,
    show8bitToggle: show8bitToggle !== false,
  }
  switch (displayToggleMode(shown, null)) {
    case 'menu':
      return {
        label: t('display.settings'),
        icon: 'palette',
        onClick: () => displaySettingsOpen.set(true),
      }
    case 'theme':
      return {
        label: t('display.toggleTheme'),
        icon: isDark ? 'sun' : 'moon',
        onClick: flipTheme,
      }
    case 'style':
      return {
        label: switchStyleLabel(style),
        icon: 'gamepad',
        onClick: () => setDisplayStyle(nextDisplayStyle(style)),
      }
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
