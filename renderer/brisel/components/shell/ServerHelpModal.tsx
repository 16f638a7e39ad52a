/*
 * Shows the state of the local server with its port, last start, log and, after a failure, the
 * error and hints. The diagnostics are fetched through a hook tied to the dialog being open, and
 * the state drawn from them picks the titles, the facts and the buttons. The buttons stop, start
 * or restart the server and then ask for the diagnostics again, so the dialog shows the outcome
 * without being reopened.
 */
import { useRef, useState, type ReactNode } from 'react'
import type { ServerDiagnostics } from '../../../../shared/ipc-records'
import type { BackendFailureCopy } from '../../../../shared/server-status'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, Icon, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import { handleServerStart, handleServerStop, serverActivity } from '../../state/data/local-server'
import type { DialogProps } from '../../state/dialogs'
import { agentLabel } from '../../state/store/server'
import {
  useServerDiagnostics,
  useServerFindings,
  useServerState,
  type ServerState,
} from './server-findings'
import './server-help.css'

/**
 * One step whose promise settles when it is done, so that steps can be run one after the other.
 */
type Action = () => Promise<void>
/** How the agent's server is, why it is so, and what can be done. */
export function ServerHelpModal({ open, onClose }: DialogProps) {
  const t = useTexts('shell')
  const agent = useStore(agentLabel)
  const { found, ask } = useServerDiagnostics(open)
  // Also part of the text keys below, so each state needs a title and a subtitle of its own.
  const state = useServerState(found)
  const close = () => onClose()
  return (
    <Modal
      open={open}
      onClose={close}
      width="min(640px, 92vw)"
      maxHeight="min(640px, 88vh)"
      placement="center"
    >
      <ModalHeader
        leading={<Icon of="power" className="server-power" data-state={state} />}
        title={t(`serverHelp.${state}.title`, { agent })}
        subtitle={t(`serverHelp.${state}.subtitle`, { port: String(found?.port ?? '—') })}
        onClose={close}
      />
      <ModalBody>
        <Findings found={found} state={state} />
      </ModalBody>
      <Actions isOffline={state === 'stopped' || state === 'failed'} onClose={close} onDone={ask} />
    </Modal>
  )
}

interface FindingsProps {
  readonly found: ServerDiagnostics | null
  readonly state: ServerState
}

function Findings({ found, state }: FindingsProps) {
  const t = useTexts('shell')
  // Called with null as well, before there are any diagnostics.
  const { log, port, error, exitCode, startedAt, headline, hints } = useServerFindings(found)
  // The exit code is shown only while the server is down. Error and hints need more: a failure,
  // not a mere stop.
  const isOffline = state === 'stopped' || state === 'failed'
  return (
    <div className="server-help">
      <dl className="server-facts">
        <Fact name={t('serverHelp.port')}>{port}</Fact>
        {isOffline && <Fact name={t('serverHelp.exitCode')}>{exitCode}</Fact>}
        <Fact name={t('serverHelp.lastAttempt')}>{startedAt ?? '—'}</Fact>
      </dl>
      {state === 'failed' &&
        (error ? (
          <Callout variant="danger" className="mono">
            {error}
          </Callout>
        ) : (
          <p>{t('serverHelp.noError')}</p>
        ))}
      {state === 'failed' && <FailureHelp headline={headline} hints={hints} />}
      <section>
        <h3>{t('serverHelp.recentLog')}</h3>
        {/* Scrolled by keyboard too. */}
        {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
        <pre className="server-log" tabIndex={0}>
          {log || t('serverHelp.noLog')}
        </pre>
      </section>
    </div>
  )
}

const Fact = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd className="num">{children}</dd>
  </div>
)

/**
 * The hints serve as keys, so they have to differ from one another.
 */
function FailureHelp({ headline, hints }: BackendFailureCopy) {
  return (
    <section>
      <h3>{headline}</h3>
      <ul className="server-hints">
        {hints.map((hint) => (
          <li key={hint}>{hint}</li>
        ))}
      </ul>
    </section>
  )
}

interface ActionsProps {
  readonly isOffline: boolean
  readonly onClose: () => void
  readonly onDone: Action
}

function Actions({ isOffline, onClose, onDone }: ActionsProps) {
  const t = useTexts('shell')
  const activity = useStore(serverActivity)
  const [isRunning, setIsRunning] = useState(false)
  // Busy also while the server is being started or stopped from elsewhere, so that two such steps
  // do not overlap.
  const isBusy = isRunning || activity !== null
  const close = useRef<HTMLButtonElement>(null)
  // Runs the steps in order and then refreshes the diagnostics. If a step rejects, the later ones
  // and the refresh are left out.
  const run = async (...steps: readonly Action[]) => {
    // The pressed button goes off, and comes back with another meaning.
    close.current?.focus()
    // Covers the whole run, including the refresh, where the activity may already be null again.
    setIsRunning(true)
    try {
      for (const step of steps) await step()
      await onDone()
    } finally {
      // Runs after a failure too; otherwise the buttons would stay disabled.
      setIsRunning(false)
    }
  }
  // A restart is a stop followed by a start, and the start waits until the stop has settled.
  const steps = isOffline ? [handleServerStart] : [handleServerStop, handleServerStart]
  // Becomes part of the text keys: "restart" gives the label at rest, and "restart" with "ing" the
  // one during a run.
  const name = isOffline ? 'start' : 'restart'
  // True in the first half of a restart as well, but not when the stop was asked for elsewhere.
  const isStopping = isRunning && activity === 'stopping'
  return (
    <ModalFooter
      cancel={
        <Button ref={close} variant="subtle" onClick={onClose}>
          {t('ui.modal.close')}
        </Button>
      }
    >
      {!isOffline && (
        <Button disabled={isBusy} onClick={() => run(handleServerStop)}>
          {t(isStopping ? 'serverHelp.actions.stopping' : 'serverHelp.actions.stop')}
        </Button>
      )}
      <Button
        variant="primary"
        // What helps is at hand.
        // oxlint-disable-next-line jsx-a11y/no-autofocus
        autoFocus
        disabled={isBusy}
        onClick={() => run(...steps)}
      >
        {t(isRunning ? `serverHelp.actions.${name}ing` : `serverHelp.actions.${name}`)}
      </Button>
    </ModalFooter>
  )
}
