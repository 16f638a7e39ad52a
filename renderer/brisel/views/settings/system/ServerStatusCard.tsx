/*
 * Shows the state of the local server with its port, start time or exit code, explains a failed
 * start, prints the log and offers the buttons that act on the server. One set of diagnostics
 * feeds the state, the findings and the log. The footer buttons run their server calls and then
 * ask for the diagnostics again, which is how the card learns what the action changed. What is
 * running is known twice: in the footer's own state, and in a shared store that other views can
 * watch too.
 */
import { useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Callout, Icon, Tooltip } from '../../../../ui'
import {
  useServerDiagnostics,
  useServerFindings,
  useServerState,
} from '../../../components/shell/server-findings'
import {
  handleServerStart,
  handleServerStop,
  serverActivity,
} from '../../../state/data/local-server'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import '../layout/layout.css'
import './server.css'

/** How the agent's server is, why, and what helps. */
export function ServerStatusCard() {
  const t = useTexts('settingsSystem')
  const { found, ask } = useServerDiagnostics(true)
  const state = useServerState(found)
  const { log, port, error, exitCode, startedAt, headline, hints } = useServerFindings(found)
  // Splits the card in two: the exit code tile and Start belong to an offline server, Stop and
  // Restart to one in any other state. The failure details need 'failed' itself, so a server that
  // was merely stopped shows no error or advice.
  const isOffline = state === 'stopped' || state === 'failed'
  return (
    <SettingsSaveFooter footer={<Actions isOffline={isOffline} onDone={ask} />}>
      <SettingsSectionCard title={t('backend.statusHeading')}>
        <div className="setting server" data-state={state}>
          <div className="setting-words">
            <Icon of="power" />
            <h3>{t(`backend.status.${state}.title`)}</h3>
            <p className="setting-sub">{t(`backend.status.${state}.subtitle`)}</p>
          </div>
          <dl className="server-tiles">
            <Tile name={t('backend.port')}>{port}</Tile>
            {isOffline && <Tile name={t('backend.exit')}>{exitCode}</Tile>}
            {startedAt && <Tile name={t('backend.started')}>{startedAt}</Tile>}
          </dl>
        </div>
        {state === 'failed' && (
          <>
            {error ? (
              <Callout variant="danger" icon={null} className="server-error mono">
                {error}
              </Callout>
            ) : (
              <p className="setting-block">{t('backend.noStartError')}</p>
            )}
            <div className="setting-block">
              <h3>{headline}</h3>
              <ul className="server-advice">
                {hints.map((hint) => (
                  <li key={hint}>{hint}</li>
                ))}
              </ul>
            </div>
          </>
        )}
        <ServerLog log={log} />
      </SettingsSectionCard>
    </SettingsSaveFooter>
  )
}

const Tile = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)

function ServerLog({ log }: { readonly log: string }) {
  const t = useTexts('settingsSystem')
  return (
    <div className="setting-block">
      <h3>{t('backend.log')}</h3>
      {/* Scrolled by keyboard too. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
      <pre className="server-tail" tabIndex={0} aria-label={t('backend.log')}>
        {log || t('backend.noLog')}
      </pre>
    </div>
  )
}

/**
 * The server calls and the refresh share this shape, which lets them be chained and awaited alike.
 */
type Step = () => Promise<void>

function Actions(props: { readonly isOffline: boolean; readonly onDone: Step }) {
  const t = useTexts('settingsSystem')
  const activity = useStore(serverActivity)
  // Names the action begun by these buttons, so that just the pressed button changes its label;
  // null means that none is under way.
  const [running, setRunning] = useState<'start' | 'stop' | 'restart' | null>(null)
  // The store also reports activity that did not begin in this footer, and that blocks the buttons
  // as well.
  const isBusy = running !== null || activity !== null
  // Takes the steps in the order given and waits for each one. For 'restart' that is stop, then
  // start, then the refresh.
  const run = async (kind: NonNullable<typeof running>, ...steps: readonly Step[]) => {
    setRunning(kind)
    try {
      // A step that rejects ends the loop, so a failed stop is not followed by a start, and the
      // refresh is skipped too.
      for (const step of steps) await step()
      await props.onDone()
    } finally {
      // Runs after a rejection as well; otherwise the buttons would stay disabled for as long as
      // the footer is shown.
      setRunning(null)
    }
  }
  return (
    <>
      <Tooltip content={t('backend.refreshTooltip')} side="top">
        <Button variant="subtle" className="server-refresh" onClick={() => void props.onDone()}>
          <Icon of="refresh" size={14} />
          <span>{t('backend.refresh')}</span>
        </Button>
      </Tooltip>
      <span className="grow" />
      {!props.isOffline && (
        <Button
          focusableWhenDisabled
          disabled={isBusy}
          onClick={() => void run('stop', handleServerStop)}
        >
          {t(running === 'stop' ? 'backend.stopping' : 'backend.stop')}
        </Button>
      )}
      {props.isOffline ? (
        <Button
          variant="primary"
          focusableWhenDisabled
          disabled={isBusy}
          onClick={() => void run('start', handleServerStart)}
        >
          {t(isBusy ? 'backend.starting' : 'backend.start')}
        </Button>
      ) : (
        <Button
          variant="primary"
          focusableWhenDisabled
          disabled={isBusy}
          onClick={() => void run('restart', handleServerStop, handleServerStart)}
        >
          {t(running === 'restart' ? 'backend.restarting' : 'backend.restart')}
        </Button>
      )}
    </>
  )
}
