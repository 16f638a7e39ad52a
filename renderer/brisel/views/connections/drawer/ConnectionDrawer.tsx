/*
 * Shows a saved connection in a drawer at the right: its state, stored credentials and settings,
 * with a button to reconnect. The entry says which connection it is; its current data comes from
 * the savedConnections store, and useDetails adds the service and the stored detail. Notes,
 * Summary, Credentials and Settings each draw a part of that. Reconnecting asks first, then goes
 * one of three ways: SharePoint's setup, a renewal of a shared connection under its name, or
 * removal followed by a new connection.
 */
import { CUSTOM_MCP_ENGINE } from '../../../../../shared/custom-mcp'
import { STOCK_SHORT_NAME } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/product-name'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Callout, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../../ui'
import type { SavedConnection } from '../../../api/connections/connectors'
import { connectService } from '../../../components/connections/connect-service'
import { ConnectionLogo } from '../../../components/connections/ConnectionLogo'
import { CustomMcpDetail } from '../../../components/custom-mcp/CustomMcpDetail'
import { openSharePointSetup } from '../../../components/sharepoint/open-dialogs'
import { formatConnectionDate } from '../../../lib/connection-identity'
import { formatDateTime } from '../../../lib/sharing/stats-format'
import { savedConnections } from '../../../state/data/connections'
import { confirm, type DialogProps } from '../../../state/dialogs'
import type { ConnectionEntry } from '../connection-entries'
import { disconnect } from '../disconnect'
import { DriveFiles } from './DriveFiles'
import { DrawerPart, Fact } from './parts'
import { storedFields } from './stored-fields'
import { ToolAccessChoice } from './ToolAccessChoice'
import { useDetails } from './use-details'
import './drawer.css'

/**
 * Only saved entries are accepted, so callers have to narrow the entry's kind first.
 */
interface ConnectionDrawerProps extends DialogProps {
  readonly entry: Extract<ConnectionEntry, { kind: 'saved' }>
}

/** What one connection was connected with, and what the agent may do with it. */
export function ConnectionDrawer({ open, onClose, entry }: ConnectionDrawerProps) {
  const t = useTexts('library')
  const { engine, name } = entry.connection
  const isThis = (one: SavedConnection) => one.engine === engine && one.name === name
  // Follows changes in the store while the drawer is open. Once the connection is gone from there,
  // the entry it was opened with still fills the drawer.
  const connection = useStore(savedConnections)?.find(isThis) ?? entry.connection
  const details = useDetails(connection)
  const { service, detail, isLoading } = details
  // Either source is enough, so the flag from the list already holds while the details are
  // loading.
  const isManaged = connection.managed === true || detail?.managed === true
  const isShared = connection.shared === true || detail?.shared === true
  // An empty label counts as missing here, so the entry's title takes its place.
  const label = service?.label || entry.title
  const close = () => onClose()

  const reconnect = async () => {
    if (!service || !(await askToReconnect(label, engine, isShared))) return
    // SharePoint is set up again in its own dialog, without a disconnect, and the drawer closes
    // only if that dialog answers with a truthy value.
    if (engine === 'sharepoint') {
      if (await openSharePointSetup(name)) close()
      return
    }
    // A connection of one's own is removed before it is made anew. If that fails, disconnect has
    // shown the reason and the drawer stays open. A shared one is not removed, but connected again
    // under its existing name.
    if (!isShared && !(await disconnect(entry))) return
    close()
    await connectService(service, isShared ? { existingName: name } : {})
  }

  // The notice appears if either the listed status or the status among the stored fields says
  // needs_reconnect. For the summary, loaded details override the listed values, and the engine
  // comes last so that it stays the one the drawer was opened with. Credentials are shown for
  // managed connections too, but settings and reconnecting are not.
  return (
    <Modal
      open={open}
      onClose={close}
      placement="right"
      width="min(400px, calc(100vw - 16px))"
      height="calc(100vh - 16px)"
    >
      <ModalHeader
        title={label}
        subtitle={<span className="mono">{name}</span>}
        leading={<ConnectionLogo size="sm" title={label} engine={engine} />}
        onClose={close}
      />
      <ModalBody>
        <div className="connection-drawer">
          <Notes
            hasExpired={[connection.status, detail?.fields?.['status']].includes('needs_reconnect')}
            {...{ isManaged, isShared }}
          />
          {isLoading ? (
            <p className="connection-note">{t('recipients.loading')}</p>
          ) : (
            <Summary connection={{ ...connection, ...detail, engine }} />
          )}
          {detail && <Credentials detail={detail} form={service?.form} />}
          {detail && !isManaged && (
            <Settings {...{ detail, isShared }} onModeChanged={details.keepMode} />
          )}
          {engine === CUSTOM_MCP_ENGINE && !isManaged && (
            <CustomMcpDetail
              id={name}
              onDisconnect={() => void disconnect(entry).then((isGone) => isGone && close())}
            />
          )}
        </div>
      </ModalBody>
      <ModalFooter>
        <Button onClick={close}>{t('connections.close')}</Button>
        {service && !isManaged && (
          <Button variant="primary" onClick={() => void reconnect()}>
            {t('connections.reconnect')}
          </Button>
        )}
      </ModalFooter>
    </Modal>
  )

  // A function declaration, so reconnect can use it although it stands after the return.
  function askToReconnect(called: string, of: string, shared: boolean): Promise<boolean> {
    // SharePoint goes first: a shared SharePoint connection gets the sharepoint text, not the
    // shared one.
    const why = of === 'sharepoint' ? 'sharepoint' : shared ? 'shared' : 'own'
    return confirm({
      title: t('connections.reconnectConfirm.title', { name: called }),
      message: t(`connections.reconnectConfirm.${why}`),
      confirmLabel: t('connections.reconnect'),
    })
  }
}

interface NotesProps {
  readonly hasExpired: boolean
  readonly isManaged: boolean
  readonly isShared: boolean
}

function Notes({ hasExpired, isManaged, isShared }: NotesProps) {
  const t = useTexts('library')
  // Matters only for managed connections. One that is managed, shared and expired gets
  // expired.shared and sharedNote; one that is shared but not managed gets expired.own and no
  // note.
  const provider = isShared ? 'shared' : 'operator'
  return (
    <>
      {hasExpired && (
        <Callout variant="warning" title={t('connections.reconnectRequired')}>
          {t(`connections.expired.${isManaged ? provider : 'own'}`)}
        </Callout>
      )}
      {isManaged && <p className="connection-note is-first">{t(`connections.${provider}Note`)}</p>}
    </>
  )
}

function Summary({ connection }: { readonly connection: SavedConnection }) {
  const t = useTexts('library')
  // Either date may be missing, and its line is then left out.
  const { engine, updatedAt, createdAt } = connection
  return (
    <dl className="drawer-facts">
      <Fact label={t('connections.sortEngine')} isMono>
        {engine}
      </Fact>
      {updatedAt && (
        <Fact label={t('connections.lastUpdated')}>{formatConnectionDate(updatedAt)}</Fact>
      )}
      {createdAt && (
        <Fact label={t('connections.connected')}>{formatConnectionDate(createdAt)}</Fact>
      )}
    </dl>
  )
}

/**
 * Needs a date, a time and a zone, with seconds optional. 2026-08-01T09:30Z is taken as a time,
 * but 2026-08-01 or a time without a zone stays as it is stored.
 */
const TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::[\d.]+)?(?:Z|[+-]\d\d:?\d\d)$/

/** Services store the times at which their tokens end. */
const readable = (value: string): string => (TIME.test(value) ? formatDateTime(value) : value)

interface CredentialsProps {
  readonly detail: SavedConnection
  readonly form: Parameters<typeof storedFields>[0]
}

function Credentials({ detail, form }: CredentialsProps) {
  const t = useTexts('library')
  const fields = storedFields(form, detail)
  // Avoids a heading with nothing under it.
  if (fields.length === 0) return null
  // A secret's value is never drawn, only a note that it is saved. An empty value shows a dash,
  // and other values go through readable.
  return (
    <DrawerPart title={t('connections.credentials')}>
      <dl className="drawer-facts">
        {fields.map(({ name, label, value, isSecret }) => (
          <Fact key={name} label={label} isKept={isSecret || value === ''}>
            {isSecret ? t('connections.secretSaved') : readable(value) || <i>—</i>}
          </Fact>
        ))}
      </dl>
    </DrawerPart>
  )
}

interface SettingsProps {
  readonly detail: SavedConnection
  readonly isShared: boolean
  readonly onModeChanged: (mode: string) => void
}

/** What can be changed without connecting anew. */
function Settings({ detail, isShared, onModeChanged }: SettingsProps) {
  const t = useTexts('library')
  // The engine decides first: Google Drive offers its files, SharePoint its setup dialog. What
  // remains has a setting only if it is connected by the mcp method.
  const { engine, name, method, fields } = detail
  if (engine === 'google_drive') return <DriveFiles connection={detail} />
  if (engine === 'sharepoint') {
    const product = brandProductName(STOCK_SHORT_NAME)
    return (
      <DrawerPart
        title={t('connections.sharepoint.title')}
        intro={t('connections.sharepoint.intro', { product })}
      >
        <Button size="sm" onClick={() => void openSharePointSetup(name)}>
          {t('connections.sharepoint.edit')}
        </Button>
      </DrawerPart>
    )
  }
  // An added server is left out because CustomMcpDetail already covers it in the drawer.
  if (method !== 'mcp' || engine === CUSTOM_MCP_ENGINE) return null
  // The mode among the stored fields wins. Only null or undefined falls back to access_mode, so an
  // empty text would be passed on as it is.
  const mode = fields?.['_access_mode'] ?? detail.access_mode
  return <ToolAccessChoice {...{ connection: detail, mode, isShared }} onChanged={onModeChanged} />
}
