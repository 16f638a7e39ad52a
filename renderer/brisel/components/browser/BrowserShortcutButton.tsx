import { useTexts } from '../../../lib/i18n'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { IconButton } from '../../../ui'
import { browserOffered } from '../../state/browser/offer'
import { browserPane } from '../../state/browser/pane'
import { showBrowser } from '../../state/browser/task-browser'
import './browser-shortcut.css'

/** Brings the browser beside the screen. Phones have it in their own bar. */
export function BrowserShortcutButton({ onPhone = false }: { readonly onPhone?: boolean }) {
  const t = useTexts('shell')
  const { isMobile } = useViewportBreakpoints()
  const isAway = useStore(browserPane) === 'away'
  if (!useStore(browserOffered) || !isAway || isMobile !== onPhone) return null
  return (
    <IconButton
      of="globe"
      size={onPhone ? 'md' : 'sm'}
      iconSize={onPhone ? 20 : 16}
      className="browser-shortcut"
      data-twin="browser"
      label={t('shortcuts.showBrowser')}
      tooltip={onPhone ? null : undefined}
      onClick={() => void showBrowser()}
    />
  )
}
