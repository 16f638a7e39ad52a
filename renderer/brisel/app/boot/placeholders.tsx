/*
 * Two bare screens that report through onComplete: one saves the consent first, the other lists
 * the install steps and waits for the host to say that it is done.
 */
import { useEffect, useState } from 'react'
import type { InstallStep } from '../../../../shared/ipc-records'
import { host } from '../../../platform/host'
import { Button } from '../../../ui'
import './boot.css'

/** Until the first run's own screens are there. */
export function OnboardingScreen({ onComplete }: { readonly onComplete: () => void }) {
  const start = async () => {
    // If saving fails, onComplete is not called.
    await host.saveSettings('VEKKO_TERMS_CONSENT=true')
    onComplete()
  }
  return (
    <main className="boot-screen">
      <Button variant="primary" onClick={start}>
        Start
      </Button>
    </main>
  )
}

export function InstallScreen({ onComplete }: { readonly onComplete: () => void }) {
  const [steps, setSteps] = useState<readonly InstallStep[]>([])
  useEffect(() => host.onInstallProgress(setSteps), [])
  // Without a dependency list this subscribes anew after each render, and so holds the latest
  // onComplete.
  useEffect(() => host.onInstallDone(onComplete))
  return (
    <main className="boot-screen">
      {steps.map(({ id, label, status }) => (
        <p key={id}>
          {label} {status}
        </p>
      ))}
      <Button variant="primary" onClick={() => host.startInstall()}>
        Install
      </Button>
    </main>
  )
}
