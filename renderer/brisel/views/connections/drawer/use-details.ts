import { useEffect, useState } from 'react'
import { onAnswer } from '../../../../lib/on-answer'
import {
  type ConnectorEntry,
  fetchConnector,
  fetchSavedConnection,
  type SavedConnection,
} from '../../../api/connections/connectors'
import type { ConnectionRef } from '../../../lib/turn/types'

interface Details {
  /** The service as the catalogue has it. */
  readonly service: ConnectorEntry | null
  readonly detail: SavedConnection | null
  readonly isLoading: boolean
}

/**
 * What the server knows of a connection and of its service. Null where it knows nothing. It is asked
 * again when the connection changes.
 */
export function useDetails(connection: ConnectionRef) {
  const [details, setDetails] = useState<Details>({ service: null, detail: null, isLoading: true })
  useEffect(() => {
    const { engine, name } = connection
    const asked = Promise.all([
      fetchConnector(engine).catch(() => null),
      fetchSavedConnection(engine, name).catch(() => null),
    ])
    return onAnswer(asked, ([service, detail]) => setDetails({ service, detail, isLoading: false }))
  }, [connection])
  /** The server's own word for it comes with the next look. */
  const keepMode = (mode: string) =>
    setDetails(({ detail, ...known }) => ({
      ...known,
      detail: detail && { ...detail, fields: { ...detail.fields, _access_mode: mode } },
    }))
  return { ...details, keepMode }
}
