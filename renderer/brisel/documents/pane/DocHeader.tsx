/*
 * Draws the head of a document pane: icon, title, the state of the document, the actions passed as
 * children, and the window buttons. The caller owns the state of the window: PaneWindow brings
 * flags and callbacks, and a button whose callback is missing is not drawn. SaveState turns the
 * store and the saving flag into one phrase at most, inside a live region that stays mounted so
 * that screen readers can announce its changes.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Icon, IconButton, RunningDot } from '../../../ui'
import type { DocStore } from '../store/use-doc-store'
import { DocHeaderTitle } from '../tabs/DocHeaderTitle'
import '../../components/shell/app-shell.css'
import '../document-pane.css'

export interface PaneWindow {
  /** The pane lies over its task, not beside it. */
  readonly expanded?: boolean
  readonly onToggleExpand?: () => void
  /** It fills the window, where it stands above everything else. */
  readonly maximized?: boolean
  /**
   * Whether it is passed also sets the heading level of the title: h2 with it, h1 without.
   */
  readonly onToggleMaximized?: () => void
  readonly onClose?: () => void
}

interface DocHeaderProps extends PaneWindow {
  readonly title: string
  readonly onRename?: (title: string) => void
  readonly store: DocStore
  readonly saving: boolean
  /** What can be done with the document as a whole. */
  readonly children: ReactNode
}

/** What happens to the document right now. That all is saved goes without saying. */
function SaveState({ store, saving }: Pick<DocHeaderProps, 'store' | 'saving'>) {
  const t = useTexts('docs')
  // The first state that holds wins: while the agent writes, neither an unsaved change nor a
  // running save is shown.
  if (store.agentActive) {
    return (
      <>
        <RunningDot />
        {t('pane.status.agentWriting')}
      </>
    )
  }
  // Other write errors get no word here; with one of them the answer falls through to the saving
  // flag.
  if (store.writeError?.code === 'offline') {
    return <span className="is-unsaved">{t('pane.status.notSaved')}</span>
  }
  // When this is false, React draws nothing and the live region is empty.
  return saving && <span className="is-saving">{t('pane.status.saving')}</span>
}

export function DocHeader({ title, onRename, store, saving, children, ...pane }: DocHeaderProps) {
  const t = useTexts('docs')
  const { expanded = false, maximized = false, onToggleExpand, onToggleMaximized, onClose } = pane
  const artifacts = useTexts('artifacts')
  return (
    <header className="screen-head doc-head">
      <Icon of="doc" />
      <DocHeaderTitle title={title} onRename={onRename} as={onToggleMaximized ? 'h2' : 'h1'} />
      <span className="doc-state" aria-live="polite">
        <SaveState store={store} saving={saving} />
      </span>
      <span className="doc-acts">{children}</span>
      {onToggleExpand && (
        <IconButton
          className="doc-expand"
          of={expanded ? 'minimize' : 'maximize'}
          size="sm"
          label={t(expanded ? 'pane.showChat' : 'pane.expand')}
          onClick={onToggleExpand}
        />
      )}
      {onToggleMaximized && (
        <IconButton
          className="doc-expand"
          of={maximized ? 'minimize' : 'maximize'}
          size="sm"
          label={artifacts(maximized ? 'layout.restore' : 'layout.maximize')}
          aria-keyshortcuts={host.isMac() ? 'Meta+Shift+Enter' : 'Control+Shift+Enter'}
          onClick={onToggleMaximized}
        />
      )}
      {onClose && (
        <IconButton
          of="close"
          size="sm"
          label={t('pane.closeDoc')}
          tooltip={t('pane.close')}
          onClick={onClose}
        />
      )}
    </header>
  )
}
