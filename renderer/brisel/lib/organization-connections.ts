/** The connections that an organisation's server keeps, as entries among those of the person. */
import { type JsonRecord, recordsOf, textOf } from '../../../shared/json'

/** Connections are ready to use only as "connected". */
const statusOf = (status: unknown): string => (status === 'verified' ? 'connected' : textOf(status))

/**
 * The time of creation stands in for a connection that was never changed; undefined is left where
 * neither is told.
 */
const changedAt = ({ updated_at: updated, created_at: created }: JsonRecord) =>
  textOf(updated) || textOf(created) || undefined

/**
 * Renames the server's fields and marks each entry with a flag of its own, by which it can be told
 * from the other kinds. The revision is passed on as it came, and a missing port becomes null.
 */
export const toDatasourceConnections = (rows: unknown) =>
  recordsOf(rows).map((row) => ({
    __datasource__: true,
    datasourceId: textOf(row.id),
    engine: textOf(row.connector_id),
    name: textOf(row.name),
    method: textOf(row.method),
    status: statusOf(row.status),
    validationError: textOf(row.validation_error),
    validationCode: textOf(row.validation_code),
    revision: row.revision,
    hostMasked: textOf(row.host_masked),
    port: row.port ?? null,
    database: textOf(row.database),
    dbSchema: textOf(row.schema),
    username: textOf(row.username),
    tlsMode: textOf(row.tls_mode),
    updatedAt: changedAt(row),
  }))

/**
 * The same for custom connections, under another flag and another name for the id. A template
 * counts as missing only if the server says exactly true.
 */
export const toCustomConnections = (rows: unknown) =>
  recordsOf(rows).map((row) => ({
    __custom_connection__: true,
    connectionId: textOf(row.id),
    engine: textOf(row.connector_id),
    name: textOf(row.name),
    custom: true,
    status: statusOf(row.status),
    templateMissing: row.template_missing === true,
    updatedAt: changedAt(row),
  }))
