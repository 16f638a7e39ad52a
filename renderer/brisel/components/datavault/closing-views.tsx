/*
 * Draws the last view of a connection form: connected, still pending, or in need of a rebuild.
 * ClosingView picks the case from the form's flags and hands a title, a text and actions to a
 * shared frame and footer. isClosing tells other code whether a form is in one of these states.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, type IconName } from '../../../ui'
import { saidOf } from '../../lib/records'
import { connectorOf, type DataVaultForm, type FormAction } from '../../lib/data-vault/form'
import './datavault.css'

interface ClosingProps {
  readonly form: DataVaultForm
  readonly onClose: () => void
  readonly onViewConnections: () => void
}

/** How it ended, or that it needs nobody any more. */
export function ClosingView({ form, onClose, onViewConnections }: ClosingProps) {
  const t = useTexts('library')
  // Success is asked first, so a form that carries both this flag and the pending one shows as
  // connected.
  if (form._is_success) {
    // The form's own actions replace both defaults. An empty list counts too and leaves the footer
    // without buttons.
    const actions: readonly FormAction[] = form.actions ?? [
      { id: 'dismiss', label: t('connections.close'), kind: 'cancel', field: '' },
      {
        id: 'view_connectors',
        label: t('dataVault.viewConnectors'),
        kind: 'primary',
        field: '',
      },
    ]
    return (
      <Closing
        icon="done"
        title={saidOf(form.title) || t('connections.connected')}
        text={form.subtitle}
      >
        {connectorOf(form) === 'google_drive' && <p>{t('dataVault.driveNote')}</p>}
        <ClosingActions {...{ actions, onClose, onViewConnections }} />
      </Closing>
    )
  }
  if (form._datasource_pending) {
    const actions = [
      { id: 'cancel', label: t('connections.close'), kind: 'cancel', field: '' },
      { id: 'view_connectors', label: t('dataVault.viewConnections'), kind: 'primary', field: '' },
    ]
    return (
      <Closing
        icon="link"
        title={saidOf(form.title) || t('dataVault.pending.title')}
        text={form.subtitle || t('dataVault.pending.subtitle')}
      >
        <p>{t('dataVault.pending.note')}</p>
        <ClosingActions {...{ actions, onClose, onViewConnections }} />
      </Closing>
    )
  }
  // Whatever is neither done nor pending lands here, without a look at _needs_rebuild. Ask
  // isClosing first, or an ordinary open form would be drawn as one to rebuild.
  const actions = [
    { id: 'dismiss', label: t('dataVault.needsRebuild.close'), kind: 'cancel', field: '' },
  ]
  return (
    <Closing icon="wrench" title={saidOf(form.title)} text={t('dataVault.needsRebuild.body')}>
      <ClosingActions {...{ actions, onClose, onViewConnections }} />
    </Closing>
  )
}

/**
 * Compares with true, so a missing flag counts as no. A new closing state needs its flag here and
 * its branch in ClosingView.
 */
export const isClosing = (form: DataVaultForm): boolean =>
  form._is_success === true || form._datasource_pending === true || form._needs_rebuild === true

interface FrameProps {
  readonly icon: IconName
  readonly title?: string
  readonly text?: string
  readonly children: ReactNode
}

function Closing({ icon, title, text, children }: FrameProps) {
  return (
    <div className="vault-closing" data-icon={icon} aria-live="polite">
      <Icon of={icon} size={20} />
      <h2 className="s-h3">{title}</h2>
      {text && <p>{text}</p>}
      {children}
    </div>
  )
}

function ClosingActions({
  actions,
  onClose,
  onViewConnections,
}: Omit<ClosingProps, 'form'> & { readonly actions: readonly FormAction[] }) {
  return (
    <footer className="modal-actions">
      {actions.map(({ id, label, kind }) => (
        <Button
          key={id}
          variant={kind === 'primary' ? 'primary' : 'default'}
          onClick={() => {
            // The id decides what happens, the kind just the look. Every action closes the view,
            // so view_connectors does both: first the connections, then the close.
            if (id === 'view_connectors') onViewConnections()
            onClose()
          }}
        >
          {label}
        </Button>
      ))}
    </footer>
  )
}
