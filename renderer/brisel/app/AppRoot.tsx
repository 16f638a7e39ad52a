import { Suspense, lazy, useEffect, useState } from 'react'
import { useTexts } from '../../lib/i18n'
import { flipTheme, look } from '../../lib/look/look'
import { useStore } from '../../lib/store'
import { host } from '../../platform/host'
import { IconButton, TitleTooltips } from '../../ui'
import { ToastProvider } from '../components/shell/toasts'
import { AccountOwnership } from './boot/AccountOwnershipDialog'
import { bootStatusText } from './boot/boot-target'
import { RestartConfirmDialog } from './boot/RestartConfirmDialog'
import { ShellOsCappedNotice, ShellTooOldNotice } from './boot/ShellNotices'
import { boot, bootState, completeOnboarding, completeSetup } from './boot/boot'
import { UpdateOverlay } from './boot/UpdateOverlay'
import { usePageUpdate, useShellSnapshot, useShellSupport } from './boot/useShellUpdates'
import { useServerWait } from './boot/useServerWait'
import { SetupError, WelcomeLoading } from './boot/WelcomeLoading'

/** Loaded while the welcome is on the screen. */
const loadApp = import('./App')
const App = lazy(async () => ({ default: (await loadApp).App }))

/** Most people see the first run once, and never load it again. */
const OnboardingScreen = lazy(async () => {
  const { OnboardingScreen: Screen } = await import('../../pages/arcade/OnboardingScreen')
  return { default: Screen }
})
const InstallScreen = lazy(async () => {
  const { InstallScreen: Screen } = await import('../../pages/arcade/InstallScreen')
  return { default: Screen }
})

/** The screens of the boot, and the App when it is through. */
export function AppRoot() {
  const t = useTexts('app')
  const state = useStore(bootState)
  useEffect(() => void boot(), [])
  const snapshot = useShellSnapshot()
  const pageUpdate = usePageUpdate()
  const verdict = useShellSupport()
  const [isNoticeDismissed, setIsNoticeDismissed] = useState(false)
  const updating = bootStatusText(pageUpdate?.phase, snapshot?.phase, t)
  const wait = useServerWait(state === 'loading')
  const welcome = <WelcomeLoading {...(updating === null && wait ? wait : { status: updating })} />
  const notice = { verdict, onDismiss: () => setIsNoticeDismissed(true) }
  const isBooting = state !== 'terminal'

  return (
    <>
      {host.isMac() && isBooting && <div className="titlebar-drag" />}
      <RestartConfirmDialog />
      <AccountOwnership bootState={state} />
      {state === 'loading' && welcome}
      {state !== 'loading' && !isNoticeDismissed && (
        <>
          <ShellTooOldNotice {...notice} snapshot={snapshot} />
          <ShellOsCappedNotice {...notice} />
        </>
      )}
      <Suspense fallback={welcome}>
        {state === 'auth' && <OnboardingScreen onComplete={completeOnboarding} />}
        {state === 'setup' && <InstallScreen onComplete={completeSetup} />}
      </Suspense>
      {state === 'setupError' && <SetupError onRetry={completeSetup} />}
      {!isBooting && <UpdateOverlay update={pageUpdate} />}
      {!isBooting && (
        <ToastProvider>
          <Suspense fallback={welcome}>
            <App />
          </Suspense>
        </ToastProvider>
      )}
      {isBooting && <ThemeToggle />}
      <TitleTooltips />
    </>
  )
}

function ThemeToggle() {
  const t = useTexts('app')
  const isDark = useStore(look).theme === 'dark'
  return (
    <IconButton
      of={isDark ? 'sun' : 'moon'}
      className="arcade-theme-toggle"
      label={t('shell.toggleTheme')}
      tooltip={isDark ? t('shell.switchToLight') : t('shell.switchToDark')}
      tooltipSide="right"
      onClick={flipTheme}
    />
  )
}
