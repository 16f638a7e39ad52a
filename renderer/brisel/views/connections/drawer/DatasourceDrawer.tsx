import { textOf } from '../../../../../shared/json'
import { type Translate, useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Button, Callout, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../../ui'
import { connectService } from '../../../components/connections/connect-service'
import { ConnectionLogo } from '../../../components/connections/ConnectionLogo'
import { describeTlsFailure } from '../../../lib/data-vault/datasource'
import { removeFromOrganization } from '../../../state/connections/disconnect'
import { type DatasourceConnection, retryDatasource } from '../../../state/data/connections'
import { confirm, type DialogProps } from '../../../state/dialogs'
import type { ConnectionEntry } from '../connection-entries'
import { Fact } from './parts'
import './drawer.css'

interface DatasourceDrawerProps extends DialogProps {
  readonly entry: Extract<ConnectionEntry, { kind: 'datasource' }>
}

/** A database that the organisation's server connects to. */
export function DatasourceDrawer({ open, onClose, entry }: DatasourceDrawerProps) {
  const t = useTexts('library')
  const { connection } = entry
  const { name, engine, status } = connection
  const { isBusy, error, run } = useAct()
  const close = () => onClose()

  const retry = () =>
    run(async () => {
      await retryDatasource(connection.datasourceId)
      close()
    }, t('datasource.failed'))
  const remove = async () => {
    const isGone = await confirm({
      title: t('datasource.removeTitle', { name }),
      message: t('datasource.removeMessage'),
      confirmLabel: t('recipients.removeTooltip'),
      busyLabel: t('connectionCard.removing'),
      destructive: true,
      act: () => removeFromOrganization(connection),
    })
    if (isGone) close()
  }
  const edit = () => {
    close()
    void connectService({ id: engine, label: engine }, { editing: connection })
  }

  return (
    <Modal
      open={open}
      onClose={close}
      placement="right"
      width="min(400px, calc(100vw - 16px))"
      height="calc(100vh - 16px)"
      ariaLabel={t('datasource.ariaLabel', { name })}
    >
      <ModalHeader
        title={name}
        subtitle={<span className="mono">{engine}</span>}
        leading={<ConnectionLogo size="sm" title={entry.title} engine={engine} />}
        onClose={close}
      />
      <ModalBody>
        <div className="connection-drawer">
          <Check connection={connection} />
          {error && <Callout variant="danger">{error}</Callout>}
          <Facts connection={connection} />
        </div>
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="danger" disabled={isBusy} onClick={() => void remove()}>
            {t('recipients.removeTooltip')}
          </Button>
        }
      >
        <Button disabled={isBusy} onClick={edit}>
          {t('skills.menu.edit')}
        </Button>
        {status === 'failed' && (
          <Button variant="primary" busy={isBusy} onClick={() => void retry()}>
            {t(isBusy ? 'datasource.working' : 'datasource.tryAgain')}
          </Button>
        )}
      </ModalFooter>
    </Modal>
  )
}

interface PartProps {
  readonly connection: DatasourceConnection
}

/** What came of the server's last look at the database. */
function Check({ connection }: PartProps) {
  const t = useTexts('library')
  const { status, validationCode, validationError, tlsMode, engine } = connection
  if (status === 'pending') return <Callout>{t('datasource.pending')}</Callout>
  if (status !== 'failed') return null
  const hint = describeTlsFailure({
    status,
    validation_code: validationCode,
    tls_mode: tlsMode,
    connector_id: engine,
  })
  return (
    <Callout variant="danger" title={t('datasource.couldNotConnect')}>
      {hint || validationError || t('datasource.lastCheckFailed')}
    </Callout>
  )
}

const TRUST_MODES = ['prefer', 'system', 'custom_ca', 'encrypted', 'disabled'] as const

function trustOf(mode: string, t: Translate<'library'>) {
  const known = TRUST_MODES.find((one) => one === mode)
  return {
    label: known ? t(`datasource.trust.${known}.label`) : mode || '—',
    note: t(`datasource.trust.${known ?? 'prefer'}.note`),
  }
}

function Facts({ connection }: PartProps) {
  const t = useTexts('library')
  const { hostMasked, port, database, dbSchema, username, tlsMode } = connection
  const trust = trustOf(tlsMode, t)
  const facts = [
    [t('datasource.host'), hostMasked],
    [t('datasource.port'), textOf(port)],
    [t('datasource.database'), database],
    [t('datasource.schema'), dbSchema],
    [t('datasource.username'), username],
    [t('datasource.certificateTrust'), trust.label],
  ] as const
  return (
    <>
      <dl className="drawer-facts">
        {facts.map(
          ([label, value]) =>
            value !== '' && (
              <Fact key={label} label={label}>
                {value}
              </Fact>
            ),
        )}
      </dl>
      <p className="connection-note">
        {t('datasource.passwordNote')} {trust.note}
      </p>
    </>
  )
}
