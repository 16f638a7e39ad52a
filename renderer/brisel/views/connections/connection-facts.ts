import type { Translate } from '../../../lib/i18n'
import { inWords } from '../../lib/connection-identity'
import type { ConnectionEntry } from './connection-entries'

type Texts = Translate<'library'>

/** What a connection's tools may do, as the person reads it. */
export const toolAccessLabels = (t: Texts) =>
  ({
    read: t('skillCard.readOnly'),
    write: t('connections.toolAccess.write'),
    none: t('connections.toolAccess.none'),
  }) as const

export type ToolAccess = keyof ReturnType<typeof toolAccessLabels>

export const toolAccessOf = (mode: unknown): ToolAccess =>
  mode === 'write' || mode === 'none' ? mode : 'read'

interface ConnectionFacts {
  /** By a connector that the agent built. */
  readonly isCustom: boolean
  /** Somebody else provides it, and it can't be changed here. */
  readonly isManaged: boolean
  readonly isShared: boolean
  readonly color?: string
  readonly badges: readonly string[]
  readonly status: string
  /** Nothing can be done with it before. */
  readonly needsReconnect: boolean
}

export function factsOf(entry: ConnectionEntry, t: Texts): ConnectionFacts {
  const { status } = entry.connection
  const saved = entry.kind === 'saved' ? entry.connection : null
  const isCustom = entry.kind === 'custom' || saved?.custom === true
  const [isManaged, isShared] = [saved?.managed === true, saved?.shared === true]
  // An added server has a switch for each of its tools.
  const hasToolAccess = saved?.method === 'mcp' && saved.engine !== 'custom_mcp'
  const needsReconnect = status === 'needs_reconnect'
  return {
    isCustom,
    isManaged,
    isShared,
    color: saved?.logo_color,
    badges: [
      isCustom ? t('connectionCard.custom') : '',
      isShared ? t('share.shared') : isManaged ? t('connectionCard.managed') : '',
      hasToolAccess ? toolAccessLabels(t)[toolAccessOf(saved.access_mode)] : '',
    ].filter(Boolean),
    status: needsReconnect
      ? t('connectionCard.reconnectNeeded')
      : status && status !== 'connected'
        ? inWords(status)
        : t('connections.connected'),
    needsReconnect,
  }
}
