import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Spinner } from '../../../../ui'
import { createLiveAppView } from '../../../state/artifacts/live-app-view'
import '../viewer.css'

interface LiveAppFrameProps {
  readonly origin: string
  readonly launchId: string
  readonly onOpen: () => void
}

/** The running app itself. With another run it is another view. */
export function LiveAppFrame({ origin, launchId, onOpen }: LiveAppFrameProps) {
  const t = useTexts('artifacts')
  const [view] = useState(() => createLiveAppView(origin, launchId))
  const { phase, message, address } = useStore(view.state)
  useEffect(() => view.begin(), [view])
  const isConnected = phase === 'connected'
  return (
    <>
      {address && (
        <iframe
          ref={view.attach}
          className="live-app-frame"
          title={t('liveAppPreview.title')}
          src={address}
          // It has an origin of its own, where it may keep what it needs.
          sandbox="allow-scripts allow-same-origin allow-forms allow-modals allow-downloads"
          allow="clipboard-write"
          referrerPolicy="no-referrer"
          data-connected={isConnected || undefined}
        />
      )}
      {!isConnected && (
        <output className="live-app">
          {phase === 'loading' && (
            <p>
              <Spinner /> {t('liveAppPreview.connecting')}
            </p>
          )}
          {phase === 'sign-in' && (
            <>
              <p>{t('liveAppPreview.signInBody')}</p>
              <Button variant="primary" onClick={view.signIn}>
                {t('liveAppPreview.showHere')}
              </Button>
            </>
          )}
          {phase === 'failed' && <p>{message}</p>}
          <Button onClick={onOpen}>{t('liveAppPreview.openInBrowser')}</Button>
        </output>
      )}
    </>
  )
}
