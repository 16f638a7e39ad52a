/*
 * Signs the browser out of its sites and says in the row how that went. The sign-out goes through
 * the desktop host where it has an in-app browser, and through the server otherwise; both ways end
 * in one of three notes.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Button } from '../../../../ui'
import { signOutOfBrowserSites } from '../../../api/browse'
import { ApiError } from '../../../api/core'
import { SettingsRow } from '../layout/SettingsSectionCard'

/**
 * Each note is also the end of a text key, so a new one needs its text under "browser.".
 */
type Note = 'signedOut' | 'clearFailed' | 'signOutUnconfirmed'

async function signOut(): Promise<Note> {
  try {
    const isCleared = host.supportsInAppBrowser
      ? (await host.inAppBrowser.clearData()).ok
      : (await signOutOfBrowserSites())['cleared'] === true
    return isCleared ? 'signedOut' : 'clearFailed'
  } catch (error) {
    // When the browser can't be reached, nobody knows whether the data went, so this is not told
    // as a plain failure.
    const isUnsure = error instanceof ApiError && error.code === 'browser_unreachable'
    return isUnsure ? 'signOutUnconfirmed' : 'clearFailed'
  }
}

/** Ends what the shared browser is signed in to. */
export function SignOutRow() {
  const t = useTexts('settingsTools')
  const [state, setState] = useState<'idle' | 'busy' | Note>('idle')
  const run = async () => {
    setState('busy')
    // A failed sign-out comes back as a note and not as a rejection, so the button doesn't stay
    // busy.
    setState(await signOut())
  }
  const help = host.supportsInAppBrowser ? 'signOutHelp' : 'webSignOutHelp'
  const words = state === 'idle' || state === 'busy' ? help : state
  return (
    <SettingsRow
      beside
      title={t('browser.signOutTitle')}
      subtitle={<output>{t(`browser.${words}`)}</output>}
    >
      <Button
        size="sm"
        focusableWhenDisabled
        disabled={state === 'busy'}
        onClick={() => void run()}
      >
        {t('browser.signOut')}
      </Button>
    </SettingsRow>
  )
}
