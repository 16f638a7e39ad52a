/*
 * Shows one added MCP server and lets a person switch its tools, log in again or disconnect it.
 * ServerDetail creates one detail object and hands it down; the parts below read its store
 * themselves and call its methods, so no result travels back through props. Loading lasts as long
 * as the component is mounted. Disconnecting is only asked about here, and the owner carries it
 * out through onDisconnect.
 */
import { useEffect, useState } from 'react'
import type { CustomMcpTool } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Badge, Button, Callout, Spinner, Switch } from '../../../ui'
import { confirm } from '../../state/dialogs'
import { createDetail, type Detail } from './detail'
import { describeCustomMcpError } from './errors'
import { LoginHosts } from './LoginHosts'
import { CutMiddle } from '../common/CutMiddle'
import './custom-mcp.css'

interface CustomMcpDetailProps {
  /** The connection's name, which is its id. */
  readonly id: string
  /**
   * Called after the person has agreed, so the owner need not ask again.
   */
  readonly onDisconnect: () => void
}

/**
 * An MCP server that a person added: where it is, what the agent may use of it, its login and its end.
 * @public for the drawer of a connection
 */
export const CustomMcpDetail = (props: CustomMcpDetailProps) => (
  <ServerDetail key={props.id} {...props} />
)

/**
 * Relies on being mounted with the id as its key. The detail object is created once per mount, so
 * without the key another id would go on showing and changing the first server.
 */
function ServerDetail({ id, onDisconnect }: CustomMcpDetailProps) {
  const t = useTexts('library')
  const [detail] = useState(() => createDetail(id))
  // The function that watch returns is the effect's cleanup: after unmounting, late answers no
  // longer reach the store.
  useEffect(() => detail.watch(), [detail])
  const { summary } = useStore(detail.state)
  // Until the summary has come, or if it has no label, the id stands in for the name.
  const name = summary?.label || id
  const disconnect = async () => {
    const isSure = await confirm({
      title: t('customMcp.detail.disconnectTitle', { name }),
      message: t('customMcp.detail.disconnectMessage'),
      confirmLabel: t('customMcp.detail.disconnect'),
      destructive: true,
    })
    if (isSure) onDisconnect()
  }
  return (
    <>
      <section className="mcp-part">
        <h3>{t('customMcp.detail.server')}</h3>
        <p className="cut">{name}</p>
        {summary && (
          <p className="mcp-address mono">
            <CutMiddle text={summary.serverUrl} />
          </p>
        )}
      </section>
      <section className="mcp-part">
        <h3>{t('customMcp.detail.tools')}</h3>
        <p className="mcp-note">{t('customMcp.detail.toolsIntro')}</p>
        <ToolSwitches detail={detail} />
        <LoginActions detail={detail} onDisconnect={() => void disconnect()} />
      </section>
    </>
  )
}

/**
 * The order of the checks matters. Null tools mean a first load is under way, and a failed load
 * leaves an empty list together with toolsError, so the error must be asked for before the length,
 * or a refusal would read as a server without tools.
 */
function ToolSwitches({ detail }: { readonly detail: Detail }) {
  const t = useTexts('library')
  const { tools, toolsError, isSaving, switchError } = useStore(detail.state)
  if (!tools) return <Spinner />
  if (toolsError)
    return <Callout variant="warning">{describeCustomMcpError(t, toolsError)}</Callout>
  if (tools.length === 0) return <p className="mcp-note">{t('customMcp.detail.noTools')}</p>
  return (
    <>
      <ul className="mcp-tools">
        {tools.map((tool) => (
          <ToolRow
            key={tool.name}
            tool={tool}
            disabled={isSaving}
            onSwitch={(allowed) => void detail.switchTool(tool.name, allowed)}
          />
        ))}
      </ul>
      {switchError && (
        <p className="field-error" role="alert">
          {describeCustomMcpError(t, switchError)}
        </p>
      )}
    </>
  )
}

interface ToolRowProps {
  readonly tool: CustomMcpTool
  /**
   * True for all rows while one switch is saved, because a save sends the whole list of allowed
   * names and switchTool ignores a second call meanwhile.
   */
  readonly disabled: boolean
  readonly onSwitch: (allowed: boolean) => void
}

function ToolRow({ tool, disabled, onSwitch }: ToolRowProps) {
  const t = useTexts('library')
  const { name, description, readOnly, allowed } = tool
  return (
    <li>
      <div className="grow">
        <div className="mcp-tool-name">
          <CutMiddle className="mono" text={name} />
          {readOnly && (
            <Badge variant="muted" size="xs">
              {t('skillCard.readOnly')}
            </Badge>
          )}
        </div>
        {description && (
          <p className="mcp-tool-about" title={description}>
            {description}
          </p>
        )}
      </div>
      <Switch
        size="sm"
        checked={allowed}
        readOnly={disabled}
        aria-label={t('customMcp.detail.toolSwitch', { name })}
        onCheckedChange={onSwitch}
      />
    </li>
  )
}

interface LoginActionsProps {
  readonly detail: Detail
  readonly onDisconnect: () => void
}

/**
 * One button serves both steps of a login. The first press may bring back loginHosts, which are
 * then listed above it; the next press calls the same reconnect, which sends those hosts as
 * confirmed. Disconnect is disabled while a login is under way.
 */
function LoginActions({ detail, onDisconnect }: LoginActionsProps) {
  const t = useTexts('library')
  const { loginHosts, reconnecting } = useStore(detail.state)
  const isWorking = reconnecting.kind === 'working'
  return (
    <div className="mcp-login">
      {loginHosts && <LoginHosts hosts={loginHosts} />}
      {reconnecting.kind === 'failed' && (
        <Callout variant="danger">{describeCustomMcpError(t, reconnecting.why)}</Callout>
      )}
      {reconnecting.kind === 'done' && (
        <Callout variant="success" aria-live="polite">
          {t('customMcp.detail.reconnected')}
        </Callout>
      )}
      <div className="mcp-actions">
        <Button
          size="sm"
          busy={isWorking}
          focusableWhenDisabled
          onClick={() => void detail.reconnect()}
        >
          {isWorking
            ? t('customMcp.connecting')
            : t(loginHosts ? 'customMcp.continue' : 'customMcp.detail.reconnect')}
        </Button>
        <Button size="sm" variant="danger" disabled={isWorking} onClick={onDisconnect}>
          {t('customMcp.detail.disconnect')}
        </Button>
      </div>
    </div>
  )
}
