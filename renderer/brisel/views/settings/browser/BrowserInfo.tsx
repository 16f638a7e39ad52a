import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { isSsoConnected } from '../../../state/account/sso'
import { agentLabel } from '../../../state/store/server'
import { InfoTip } from './InfoTip'
import './browser.css'

interface BrowserInfoProps {
  /** Who makes the small decisions, as the server names them. */
  readonly decider: unknown
  readonly children: ReactNode
}

/** Who learns what of the pages that the agent reads. */
export function BrowserInfo({ decider, children }: BrowserInfoProps) {
  const t = useTexts('settingsTools')
  const chat = useTexts('chat')
  const agent = useStore(agentLabel)
  const isSignedIn = useStore(isSsoConnected)
  const isInApp = host.supportsInAppBrowser
  const told = () => {
    if (decider === 'own') return t('browser.ownDecisionsLine')
    return !isInApp || decider === 'verdile' ? t('browser.webTavikLine') : ''
  }
  const verdile = isInApp && isSignedIn ? 'yes' : 'no'
  return (
    <InfoTip
      label={chat('browser.learnWhat', { agent })}
      info={
        <>
          <span className="info-part">
            {t(isInApp ? 'browser.desktopSignIns' : 'browser.webSignIns')}
          </span>
          <span className="info-part">
            {t('browser.pageContent', { agent, verdile })} {told()}
          </span>
        </>
      }
    >
      {children}
    </InfoTip>
  )
}
