import { useEffect, useState } from 'react'
import { whenIdle } from '../../lib/idle-steps'
import { loadPickers } from '../components/composer/pickers'
import { loadTypesetter } from '../components/markdown/MathFormula'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { ScreenFailed } from '../components/shell/screen-states'
import { UsageContext } from '../state/account/usage'
import { startAtAddress, watchAddress } from '../state/address'
import { startData } from '../state/start'
import { useAccountUsage } from '../state/account/account-usage'
import { Frame } from './Frame'
import { noticesWanted } from '../state/store/notices'
import { builtRoutes, type AppRouteName } from '../state/store/selection'
import { bootState } from './boot/boot'
import { loadDialogs } from './dialogs/AppDialogs'
import { screens } from './screens'
import { useBootDecisions } from './useBootDecisions'

/** Begins where the address leads, before anything of it has loaded. */
function start(): void {
  builtRoutes.set(new Set(Object.keys(screens) as readonly AppRouteName[]))
  startAtAddress((route) => screens[route]?.onEnter?.())
}

/** One for all drawings of the App: it doesn't take part in them. */
const frame = <Frame />

const NOTHING_TO_DO_MS = 1000

/** What operations have to say, in most cases of something that went wrong. */
function loadTexts(): boolean {
  void import('../../lib/english')
  return false
}

/** What the person will want next is there before they ask, and home doesn't wait for it. */
function loadWhileIdle(): () => void {
  const parts: (() => unknown)[] = [
    ...Object.values(screens).map(({ Part }) => Part.load),
    loadPickers,
    loadDialogs,
    () => noticesWanted.set(true),
    loadTypesetter,
  ]
  const loadNext = () => {
    void parts.shift()?.()
    return parts.length > 0
  }
  let timer = 0
  const begin = () => {
    if (bootState.get() !== 'terminal') return
    endWatch()
    whenIdle(loadTexts)
    timer = window.setTimeout(whenIdle, NOTHING_TO_DO_MS, loadNext)
  }
  const endWatch = bootState.subscribe(begin)
  begin()
  return () => {
    endWatch()
    clearTimeout(timer)
  }
}

/** The workspace, from the end of the boot to the end of the window. */
export function App() {
  useState(start)
  useEffect(startData, [])
  useEffect(watchAddress, [])
  useEffect(loadWhileIdle, [])
  useBootDecisions()
  return (
    <FailureBoundary fallback={() => <ScreenFailed onRetry={() => location.reload()} />}>
      <UsageContext value={useAccountUsage()}>{frame}</UsageContext>
    </FailureBoundary>
  )
}
