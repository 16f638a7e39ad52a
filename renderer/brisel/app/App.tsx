import { useEffect, useState } from 'react'
import { whenIdle } from '../../lib/page/idle-steps'
import { loadPickers } from '../components/composer/pickers'
import { loadTypesetter } from '../components/markdown/MathFormula'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { ScreenFailed } from '../components/shell/screen-states'
import { UsageContext } from '../state/account/usage'
import { startAtAddress, watchAddress } from '../state/address'
import { startData } from '../state/start'
import { useAccountUsage } from '../state/account/account-usage'
import { Frame } from './Frame'
import { toastsWanted } from '../state/store/toasts'
import { builtRoutes, screenLoader, type AppRouteName } from '../state/store/selection'
import { bootState } from './boot/boot'
import { loadDialogs } from './dialogs/AppDialogs'
import { besidePanes, watchLeaving } from './beside-panes'
import { screens } from './screens'
import { startAtCodeAddress, watchCodeAddress } from './code-address'
import { useBootDecisions } from './use-boot-decisions'
import { watchCodeTasks } from './workspaces'

/** Begins where the address leads, before anything of it has loaded. */
function start(): void {
  builtRoutes.set(new Set(Object.keys(screens) as readonly AppRouteName[]))
  screenLoader.set(async (route) => screens[route]?.Part.load())
  startAtAddress((route) => screens[route]?.onEnter?.())
  startAtCodeAddress()
}

/** One for all drawings of the App: it doesn't take part in them. */
const frame = <Frame />

/** Home has been drawn by then. */
const AT_HOME_MS = 100
const NOTHING_TO_DO_MS = 1000

/** Who comes to write or to find something does so at once. */
function loadFirst(): boolean {
  void screens.task?.Part.load()
  void besidePanes.rail.Pane.load()
  void loadDialogs()
  return false
}

/** What the person will want next is there before they ask, and home doesn't wait for it. */
function loadWhileIdle(): () => void {
  const parts: (() => unknown)[] = [
    loadPickers,
    ...Object.values(screens).map(({ Part }) => Part.load),
    besidePanes.form.Pane.load,
    besidePanes.document.Pane.load,
    () => toastsWanted.set(true),
    loadTypesetter,
  ]
  const loadNext = () => {
    void parts.shift()?.()
    return parts.length > 0
  }
  let timers: readonly number[] = []
  const begin = () => {
    if (bootState.get() !== 'terminal') return
    endWatch()
    timers = [
      window.setTimeout(whenIdle, AT_HOME_MS, loadFirst),
      window.setTimeout(whenIdle, NOTHING_TO_DO_MS, loadNext),
    ]
  }
  const endWatch = bootState.subscribe(begin)
  begin()
  return () => {
    endWatch()
    for (const timer of timers) clearTimeout(timer)
  }
}

/** The workspace, from the end of the boot to the end of the window. */
export function App() {
  useState(start)
  // What closes has closed before others look at where the person is now.
  useEffect(watchLeaving, [])
  useEffect(startData, [])
  useEffect(watchCodeTasks, [])
  useEffect(watchAddress, [])
  useEffect(watchCodeAddress, [])
  useEffect(loadWhileIdle, [])
  useBootDecisions()
  return (
    <FailureBoundary fallback={() => <ScreenFailed onRetry={() => location.reload()} />}>
      <UsageContext value={useAccountUsage()}>{frame}</UsageContext>
    </FailureBoundary>
  )
}
