/*
 * Shows the terminals of one task, with tabs on top and the output of the active one below. While
 * the task is active but has no workspace_path, only a waiting line is drawn. After that,
 * Terminals takes the list and its actions from useTerminals and hands them to the tabs, the
 * buttons and CodeTerminalView. The view reports back through takeState and setError. Stop is
 * offered for a running terminal, restart for one that has exited or failed.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, EmptyState, Icon, IconButton, Tooltip } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { closePanel, openPanels } from '../places/open-panels'
import { CodeTerminalView } from './CodeTerminalView'
import { tabIdOf, TerminalTab } from './TerminalTab'
import { MAX_CODE_TERMINALS, useTerminals } from './use-terminals'
import './terminal-panel.css'

interface CodeTerminalPanelProps {
  readonly session: CodingSession
}

/** Shells in the folder of a task. They run on while nobody looks. */
export function CodeTerminalPanel({ session }: CodeTerminalPanelProps) {
  const t = useTexts('code')
  // The panel stays open for a new task, whose folder is still being made.
  const isEarly = !session.workspace_path && isCodeTaskActive(session.status)
  // The key gives each task its own instance, so the state held for one does not carry over to
  // another. A task that is no longer active comes here even without a workspace_path, since
  // waiting for the folder would have no end.
  if (!isEarly) return <Terminals key={session.id} sessionId={session.id} />
  return (
    <section className="terminal-panel" aria-label={t('terminal.ariaLabel')}>
      <p className="terminal-none">{t('terminal.opening')}</p>
    </section>
  )
}

function Terminals({ sessionId }: { readonly sessionId: string }) {
  const t = useTexts('code')
  const { below } = useStore(openPanels)
  const all = useTerminals(sessionId, below)
  // These decide what fills the panel. An active terminal gets its view, whose key includes
  // all.restarts, so that a restart mounts it anew and connects again. Without one, the empty
  // state appears only once isLoaded is true; before that the panel says it is opening, or it
  // would claim for a moment that there are no terminals.
  const { terminals, active, isLoaded, isBusy } = all
  // At the limit the plus button is disabled and its tooltip gives the reason. It stays focusable,
  // so the keyboard can reach that explanation too. The button is also disabled while something is
  // busy or the list has not loaded.
  const isFull = terminals.length >= MAX_CODE_TERMINALS
  return (
    <section className="terminal-panel" aria-label={t('terminal.ariaLabel')}>
      <header className="terminal-head">
        <Icon of="code" size={16} />
        <div className="terminal-tabs">
          {/* The buttons that close them are no tabs. */}
          {terminals.length > 0 && (
            <div
              role="tablist"
              aria-label={t('terminal.tabs')}
              aria-owns={terminals.map(({ id }) => tabIdOf(id)).join(' ')}
            />
          )}
          {terminals.map((terminal) => (
            <TerminalTab
              key={terminal.id}
              terminal={terminal}
              isActive={terminal === active}
              isBusy={isBusy}
              onShow={() => all.show(terminal.id)}
              onClose={() => void all.close(terminal.id)}
              onRename={(label) => void all.rename(terminal.id, label)}
            />
          ))}
        </div>
        <IconButton
          of="plus"
          size="sm"
          iconSize={16}
          label={t('terminal.new')}
          tooltip={isFull ? t('terminal.limit', { max: MAX_CODE_TERMINALS }) : undefined}
          disabled={isBusy || isFull || !isLoaded}
          focusableWhenDisabled
          onClick={() => void all.create()}
        />
        <span className="terminal-acts">
          {active?.status === 'running' && (
            <Tooltip content={t('terminal.stopHint')}>
              <Button
                variant="subtle"
                size="sm"
                disabled={isBusy}
                onClick={() => void all.stop(active.id)}
              >
                {t('terminal.stop')}
              </Button>
            </Tooltip>
          )}
          {active && ['exited', 'failed'].includes(active.status) && (
            <Button
              variant="subtle"
              size="sm"
              disabled={isBusy}
              onClick={() => void all.restart(active.id)}
            >
              {t('terminal.restart')}
            </Button>
          )}
          <IconButton
            of="chevDown"
            size="sm"
            iconSize={16}
            label={t('terminal.hide')}
            onClick={() => closePanel('terminal')}
          />
        </span>
      </header>
      {all.error && (
        <Callout variant="danger" className="terminal-error">
          {all.error}
        </Callout>
      )}
      {active ? (
        <CodeTerminalView
          key={`${active.id} ${all.restarts}`}
          sessionId={sessionId}
          terminalId={active.id}
          onState={(state) => all.takeState(active.id, state)}
          onError={all.setError}
          isDisconnectExpected={all.isDisconnectExpected}
        />
      ) : isLoaded ? (
        <EmptyState
          size="sm"
          className="terminal-none"
          title={t('terminal.empty')}
          action={{
            label: t('terminal.new'),
            disabled: isBusy,
            // Only isBusy needs a test for this button, as the branch is reached after loading.
            onClick: () => void all.create(),
          }}
        />
      ) : (
        <p className="terminal-none">{t('terminal.opening')}</p>
      )}
    </section>
  )
}
