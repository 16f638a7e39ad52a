/*
 * Decides what fills the window from bootState. The workspace and the first-run screens are
 * separate modules whose exports land in one shared store, `parts`, and AppRoot draws again when
 * one arrives. The App module is requested as soon as this one is evaluated, FirstRun only once
 * the boot reaches 'auth' or 'setup'. Until the needed part is there, the welcome stands in for
 * it.
 */
import { deriveBootStatus } from '../../../shared/boot-status'
import { Activity, useEffect, useMemo, useState } from 'react'
import { useTexts } from '../../lib/i18n'
import { flipTheme, look } from '../../lib/look/look'
import { createStore, useStore } from '../../lib/store'
import { IconButton, TitleTooltips, cx } from '../../ui'
import { KeepFocus } from '../components/common/KeepFocus'
import { updateStatus } from '../state/data/app-updates'
import type * as AppPart from './App'
import { AccountOwnership } from './boot/AccountOwnershipDialog'
import type * as FirstRunPart from './boot/FirstRun'
import { RestartConfirmDialog } from './boot/RestartConfirmDialog'
import { ShellOsCappedNotice, ShellTooOldNotice } from './boot/ShellNotices'
import { appStage, bootState, completeSetup } from './boot/boot'
import { UpdateOverlay } from './boot/UpdateOverlay'
import { usePageUpdate, useShellSnapshot, useShellSupport } from './boot/use-shell-updates'
import { useServerWait } from './boot/use-server-wait'
import { SetupError, WelcomeLoading } from './boot/WelcomeLoading'
import './boot/boot.css'

/**
 * Screens that load apart, once they are there. React holds a suspended one back for a third of a
 * second, even if nothing is left to load.
 */
const parts = createStore<Partial<typeof AppPart & typeof FirstRunPart>>({})
/**
 * The store is read after the await, so two loads may end in either order and neither drops the
 * other's exports.
 */
async function takePart(loading: Promise<typeof AppPart | typeof FirstRunPart>): Promise<void> {
  const part = await loading
  parts.set({ ...parts.get(), ...part })
}

// While the welcome is on the screen.
void takePart(import('./App'))

/** The screens of the boot, and the App when it is through. */
export function AppRoot() {
  const t = useTexts('app')
  const state = useStore(bootState)
  const snapshot = useShellSnapshot()
  const pageUpdate = usePageUpdate()
  const chosenUpdate = useStore(updateStatus)
  const verdict = useShellSupport()
  // One dismissal puts away both shell notices, and lasts as long as AppRoot stays mounted.
  const [isNoticeDismissed, setIsNoticeDismissed] = useState(false)
  const updating = deriveBootStatus({ shell: snapshot, ota: pageUpdate }, t)
  const wait = useServerWait(state === 'loading')
  // News of an update goes before news of a slow server: the props of `wait` are used only while
  // `updating` is null. With neither, the welcome gets a null status.
  const welcome = <WelcomeLoading {...(updating === null && wait ? wait : { status: updating })} />
  const notice = { verdict, onDismiss: () => setIsNoticeDismissed(true) }
  const isBooting = state !== 'terminal'
  const stage = useStore(appStage)
  const isFirstRun = state === 'auth' || state === 'setup'
  const { App, FirstRun } = useStore(parts)
  // Drawn behind the welcome, and not once more when that ends.
  const workspace = useMemo(() => App && <App />, [App])
  // Going from 'auth' to 'setup' leaves isFirstRun true, so the effect doesn't run again.
  useEffect(() => {
    if (isFirstRun) void takePart(import('./boot/FirstRun'))
  }, [isFirstRun])

  // The workspace keeps its place in the tree when the boot ends, so what was drawn behind the
  // welcome is revealed and not mounted anew. While booting with stage 'drawn', Activity is
  // hidden, and React holds back the App's effects until it turns visible; the data and address
  // watchers therefore start then. With stage 'away' nothing is drawn before 'terminal'.
  return (
    <>
      <RestartConfirmDialog />
      <AccountOwnership bootState={state} />
      {state === 'loading' && welcome}
      {state !== 'loading' && !isNoticeDismissed && (
        <>
          <ShellTooOldNotice {...notice} snapshot={snapshot} />
          <ShellOsCappedNotice {...notice} />
        </>
      )}
      {isFirstRun && (FirstRun ? <FirstRun state={state} /> : welcome)}
      {state === 'setupError' && <SetupError onRetry={completeSetup} />}
      {!isBooting && <UpdateOverlay update={chosenUpdate} />}
      {!isBooting && !workspace && welcome}
      {(!isBooting || stage !== 'away') && (
        <div className={cx(isBooting && 'behind-welcome')}>
          <Activity mode={isBooting && stage === 'drawn' ? 'hidden' : 'visible'}>
            {workspace}
          </Activity>
        </div>
      )}
      {isBooting && <ThemeToggle />}
      <TitleTooltips />
      <KeepFocus />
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
