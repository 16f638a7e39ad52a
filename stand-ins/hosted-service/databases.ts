/*
 * Serves the database connections that an organisation's members share. Creating, changing and
 * retrying all lead through one check, which first tries the database and then stores the
 * connection with the outcome, even a failed one. Trying takes time, so a change is guarded twice:
 * by the revision that the asker names, and by a second look at the stored connection after the
 * try.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { asText, isRecord, type JsonRecord } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Route } from '../../node/http/router'
import { tryDatabase } from '../../local-server/connectors/databases'
import { openCollection } from '../../node/collection'
import type { Collection, Item } from '../../node/collection'

/** A database that an organisation's server connects to, for all of its members. */
interface Database extends Item {
  /** Rises with each change, so that nobody writes over what another has just changed. */
  readonly revision: number
  readonly given: JsonRecord
}

const ALL = '/connectors/datasources'
const ONE = `${ALL}/{id}`

/** @param data the folder in which each organisation has its own */
export function openDatabases(data: string) {
  // Routes are made once for each organisation, so that its calls share one collection. The second
  // look in the check compares objects and relies on that.
  const known = new Map<string, readonly Route[]>()
  return {
    routesOf(organization: string): readonly Route[] {
      const routes =
        known.get(organization) ??
        databaseRoutes(openCollection(join(data, 'organizations', organization), 'databases'))
      known.set(organization, routes)
      return routes
    },
  }
}

function databaseRoutes(databases: Collection<Database>): readonly Route[] {
  /** A password that is not typed again stays. */
  async function check(id: string, given: JsonRecord, before?: Database) {
    // An empty or missing password gives way to the stored one. For a new connection there is none
    // to fall back on.
    const values = { ...given, password: asText(given.password) || before?.given.password }
    const fault = await tryDatabase(asText(given.connector_id), values)
    // Compares the object itself: a put or a removal during the try makes it differ, and then
    // nothing is stored. That also keeps a deleted connection from coming back. For a new id both
    // sides are undefined, so it passes.
    if (databases.get(id) !== before) return STALE
    const times = { created_at: before?.created_at ?? now(), updated_at: now() }
    const outcome = {
      status: fault ? 'failed' : 'verified',
      validation_code: fault?.code ?? null,
      validation_error: fault?.words ?? null,
    }
    // A new connection starts at 1. A retry counts as a change too, so a revision read before it
    // is stale afterwards.
    const revision = (before?.revision ?? 0) + 1
    return json(rowOf(await databases.put({ id, revision, given: values, ...outcome, ...times })))
  }
  const withDatabase = (act: (found: Database, call: Call) => ReturnType<Route['handler']>) => {
    return (call: Call) => {
      const found = databases.get(call.params.id ?? '')
      return found ? act(found, call) : notFound('This connection')
    }
  }
  return [
    route(`GET ${ALL}`, () => json(databases.all().map(rowOf))),
    route(`POST ${ALL}`, async (call) => check(randomUUID(), await call.json())),
    route(
      `PATCH ${ONE}`,
      withDatabase(async (found, call) => {
        // The expected revision is taken out here, or it would be stored among the given values.
        const { expected_revision: expected, ...changes } = await call.json()
        // Two changes that both name revision 1 may both pass here. The first to finish its try is
        // stored as 2, and the check turns the other away.
        return expected === found.revision
          ? check(found.id, { ...found.given, ...changes }, found)
          : STALE
      }),
    ),
    route(
      `POST ${ONE}/validation-retry`,
      withDatabase((found) => check(found.id, found.given, found)),
    ),
    route(
      `DELETE ${ONE}`,
      withDatabase(async ({ id }) => {
        await databases.remove((one) => one.id === id)
        return json({ status: 'deleted' })
      }),
    ),
    // What the agent of a trial writes has no check, and is not connected without one.
    route('GET /connectors/custom-connections', () => json([])),
  ]
}

const STALE = refuse(409, 'Somebody else has changed this connection.', 'stale_version')

const now = () => new Date().toISOString()

/** As members see it: without the password. */
function rowOf({ given, ...row }: Database): JsonRecord {
  // Fields are picked by name, so something new in the given values stays hidden from members
  // until it is added here. Of the tls settings only the mode is shown.
  const { connector_id, name, method, host, port, database, schema, username, tls } = given
  const tls_mode = isRecord(tls) ? tls.mode : null
  const stored = { connector_id, name, method, port, database, schema, username, tls_mode }
  return { ...row, ...stored, host_masked: host }
}
