import { useEffect, useRef, useState, type ReactNode } from 'react'
import type { ServerDiagnostics } from '../../../../shared/ipc-records'
import { backendFailureCopy, exitCodeLabel } from '../../../../shared/server-status'
import { currentUiLocale, useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Button, Callout, Icon, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import { redactSecrets } from '../../lib/redact-secrets'
import { handleServerStart, handleServerStop, serverActivity } from '../../state/data/local-server'
import type { DialogProps } from '../../state/dialogs'
import { agentLabel, isServerOnline } from '../../state/store/server'
import './server-help.css'

type Action = () => Promise<void>
type BusyKind = 'starting' | 'stopping'

type ServerState = BusyKind | 'online' | 'stopped' | 'failed'

function stateOf(
  isOnline: boolean,
  busy: BusyKind | null,
  found: ServerDiagnostics | null,
): ServerState {
  if (busy) return busy
  if (isOnline) return 'online'
  return found && !found.lastError && found.lastStopIntentional ? 'stopped' : 'failed'
}

/** How the agent's server is, why it is so, and what can be done. */
export function ServerHelpModal({ open, onClose }: DialogProps) {
  const t = useTexts('shell')
  const agent = useStore(agentLabel)
  const { found, ask } = useDiagnostics(open)
  const state = stateOf(useStore(isServerOnline), useStore(serverActivity), found)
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

const askDesktop = (): Promise<ServerDiagnostics | null> =>
  host.serverDiagnostics().catch(() => null)

/** Asked anew at each opening, and after whatever was done. */
function useDiagnostics(open: boolean) {
  const [found, setFound] = useState<ServerDiagnostics | null>(null)
  useEffect(() => {
    if (!open) return
    let isOpen = true
    void askDesktop().then((answer) => {
      if (isOpen) setFound(answer)
    })
    return () => {
      isOpen = false
    }
  }, [open])
  return { found, ask: async () => setFound(await askDesktop()) }
}

const timeOfDay = (time: number): string =>
  new Intl.DateTimeFormat(currentUiLocale(), { timeStyle: 'medium' }).format(time)

interface FindingsProps {
  readonly found: ServerDiagnostics | null
  readonly state: ServerState
}

function Findings({ found, state }: FindingsProps) {
  const t = useTexts('shell')
  const app = useTexts('app')
  const log = redactSecrets(found?.recentLog).trim()
  const isOffline = state === 'stopped' || state === 'failed'
  const kind = found?.lastErrorKind ?? null
  const port = found?.port ?? null
  const exitCode = exitCodeLabel(
    {
      kind,
      exitCode: found?.lastExitCode ?? null,
      stopIntentional: found?.lastStopIntentional ?? null,
    },
    app,
  )
  const { headline, hints } = backendFailureCopy(
    { kind, port, portHolderPid: found?.portHolderPid ?? null, hasLog: log !== '' },
    app,
  )
  return (
    <div className="server-help">
      <dl className="server-facts">
        <Fact name={t('serverHelp.port')}>{port ?? '—'}</Fact>
        {isOffline && <Fact name={t('serverHelp.exitCode')}>{exitCode}</Fact>}
        <Fact name={t('serverHelp.lastAttempt')}>
          {found?.lastStartAt ? timeOfDay(found.lastStartAt) : '—'}
        </Fact>
      </dl>
      {state === 'failed' &&
        (found?.lastError ? (
          <Callout variant="danger" className="mono">
            {redactSecrets(found.lastError)}
          </Callout>
        ) : (
          <p>{t('serverHelp.noError')}</p>
        ))}
      {state === 'failed' && (
        // The error itself may say who has the port.
        <FailureHelp
          headline={headline}
          hints={hints.filter((hint) => hint !== found?.lastError)}
        />
      )}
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

function FailureHelp({ headline, hints }: ReturnType<typeof backendFailureCopy>) {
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
  const isBusy = isRunning || activity !== null
  const close = useRef<HTMLButtonElement>(null)
  const run = async (...steps: readonly Action[]) => {
    // The pressed button goes off, and comes back with another meaning.
    close.current?.focus()
    setIsRunning(true)
    try {
      for (const step of steps) await step()
      await onDone()
    } finally {
      setIsRunning(false)
    }
  }
  const steps = isOffline ? [handleServerStart] : [handleServerStop, handleServerStart]
  const name = isOffline ? 'start' : 'restart'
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
