/*
 * Runs an installation from the moment the screen mounts and draws its state: progress, steps,
 * log, and a button to cancel or to retry. The state lives in a store made by `createInstall`; the
 * buttons call that object, and the store's changes render the screen again. When the phase
 * becomes `done`, the closing view replaces the column and calls `onComplete` after a pause.
 */
import { useEffect, useRef, useState } from 'react'
import type { InstallStep } from '../../../shared/ipc-records'
import { useTexts } from '../../lib/i18n'
import { InstallStepRow, installStepLabel, isStepFailed } from '../../lib/install-steps'
import { useStore } from '../../lib/store'
import { PixelSprite } from '../../ui'
import { ArcadeProgressBar } from './arcade-bars'
import { ArcadeFrame } from './ArcadeFrame'
import { ArcadeTypewriter } from './ArcadeTypewriter'
import { createInstall, installProgress } from './install-flow'
import './arcade.css'

/**
 * Long enough for the typed line of the closing view to be read before the screen is left.
 */
const DONE_SHOWN_MS = 3200

interface CompletionProps {
  readonly onComplete: () => void
}

/** Installs the local server as soon as it is shown. */
export function InstallScreen({ onComplete }: CompletionProps) {
  const t = useTexts('setup')
  // The initializer runs on mounting, so later renders keep the same installation and its store.
  const [install] = useState(() => createInstall())
  const state = useStore(install.state)
  const { phase, steps } = state
  // `begin` returns its own unsubscriber, which React calls on unmounting. That ends the following
  // of the installation, not the installation itself.
  useEffect(() => install.begin(), [install])
  return (
    <ArcadeFrame
      title={t('install.title')}
      subtitle={t('install.subtitle')}
      inUse={phase === 'done' ? 'coin' : 'wrench'}
    >
      {phase === 'done' ? (
        <InstallDoneScreen onComplete={onComplete} />
      ) : (
        <div className="arc-column">
          <PixelSprite name="wrench" size={48} title={t('install.spriteTitle')} />
          <section className="arc-panel arc-install">
            <ArcadeProgressBar value={installProgress(state)} label={t('install.spriteTitle')} />
            <Quests steps={steps} />
            {phase === 'error' && (
              <>
                <Failure steps={steps} message={state.error} />
                <button type="button" className="arc-btn primary" onClick={install.retry}>
                  ↻ {t('install.tryAgain')}
                </button>
              </>
            )}
            <Console log={state.log} />
          </section>
          {phase === 'installing' && (
            <button
              type="button"
              className="arc-btn"
              disabled={state.isCancelling}
              onClick={install.cancel}
            >
              {state.isCancelling ? t('install.cancelling') : t('install.cancel')}
            </button>
          )}
        </div>
      )}
    </ArcadeFrame>
  )
}

function Quests({ steps }: { readonly steps: readonly InstallStep[] }) {
  const t = useTexts('setup')
  // The running step also goes into an unseen `output`, a live region, so that a screen reader
  // hears of each new step.
  const running = steps.find(({ status }) => status === 'running')
  // Fills the list until the first steps arrive. It is not announced, since `running` is looked up
  // in the real steps only.
  const preparing: InstallStep = { id: '', label: t('install.preparing'), status: 'running' }
  return (
    <>
      <ul className="arc-quests">
        {(steps.length > 0 ? steps : [preparing]).map((step) => (
          <InstallStepRow key={step.id} step={step} />
        ))}
      </ul>
      <output className="unseen">{running && installStepLabel(running)}</output>
    </>
  )
}

interface FailureProps {
  readonly steps: readonly InstallStep[]
  readonly message: string
}

function Failure({ steps, message }: FailureProps) {
  const t = useTexts('setup')
  // An installation can fail without a failed step, for instance when it could not be started.
  // Then the message stands alone.
  const failed = steps.find(isStepFailed)
  return (
    <p className="arc-error" role="alert">
      <span aria-hidden="true">✗</span>
      <span>
        {failed && (
          <>
            {t('install.failedAt')} <strong>{installStepLabel(failed)}</strong>.{' '}
          </>
        )}
        {message}
      </span>
    </p>
  )
}

function Console({ log }: { readonly log: string }) {
  const t = useTexts('setup')
  const box = useRef<HTMLPreElement>(null)
  // Keeps the newest lines in view. It runs after each change of the log, when the new text is
  // already in the element and `scrollHeight` includes it.
  useEffect(() => {
    const shown = box.current
    if (shown) shown.scrollTop = shown.scrollHeight
  }, [log])
  return (
    <pre
      className="arc-console"
      ref={box}
      // The arrow keys scroll it only while it has the focus.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
    >
      {log || t('install.consoleIdle')}
    </pre>
  )
}

export function InstallDoneScreen({ onComplete }: CompletionProps) {
  const t = useTexts('setup')
  // The pause starts again whenever `onComplete` is a new function, so the caller should pass a
  // stable one. Unmounting clears the timer, and `onComplete` is then not called.
  useEffect(() => {
    const timer = setTimeout(onComplete, DONE_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [onComplete])
  return (
    <output className="arc-column arc-pop">
      <PixelSprite name="coin" size={72} title={t('install.doneSpriteTitle')} bob />
      <strong className="arc-big">{t('install.done')}</strong>
      <ArcadeTypewriter text={t('install.launching')} speed={35} />
    </output>
  )
}
