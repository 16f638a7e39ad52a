/*
 * Lays out a settings section with its content above and an optional bar below. A given footer
 * takes precedence; without one, a section that saves by itself gets a quiet note instead, and
 * only on mobile. In other cases no bar is drawn.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useViewportBreakpoints } from '../../../../lib/page/use-viewport-breakpoints'
import { Icon } from '../../../../ui'
import './layout.css'

interface SettingsSaveFooterProps {
  readonly children?: ReactNode
  readonly footer?: ReactNode
  /** Nothing here waits for a button. */
  readonly autoSaved?: boolean
}

/** The page of one section: only what stands above the bar scrolls. */
export function SettingsSaveFooter({ children, footer, autoSaved }: SettingsSaveFooterProps) {
  const t = useTexts('settings')
  const { isMobile } = useViewportBreakpoints()
  return (
    <div className="settings-detail">
      <div className="settings-page">{children}</div>
      {footer ? (
        <footer className="settings-foot">{footer}</footer>
      ) : (
        autoSaved &&
        isMobile && (
          <footer className="settings-foot is-quiet">
            <Icon of="check" size={14} />
            {t('autoSave.savedAutomatically')}
          </footer>
        )
      )}
    </div>
  )
}
