/*
 * Runs the connection routes of one organisation behind a real HTTP server, with a plain TCP
 * server in the part of the database. The requests go through fetch, so that several are under way
 * at once and their checks overlap.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { asRecord, asText, parseJson } from '../../shared/json'
import { notFound } from '../../node/http/replies'
import { findRoute } from '../../node/http/router'
import { callOf, methodOf, serve } from '../../node/http/serve'
import { openDatabases } from './databases'

async function start() {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-databases-'))
  const routes = openDatabases(folder).routesOf('bakery')
  const http = serve(async (request, url) => {
    const found = findRoute(routes, methodOf(request), url.pathname)
    return found ? found.handler(callOf(request, url, found.params)) : notFound('This address')
  })
  // It hangs up on whoever connects, and that is enough for the check to say 'verified'.
  const database = createServer((socket) => socket.end())
  for (const server of [http, database]) {
    // Port 0 lets the system choose a free one. It is known only once the server listens, so the
    // addresses are read after this loop.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  }
  onTestFinished(async () => {
    // Connections that fetch keeps open would hold up the closing.
    http.closeAllConnections()
    http.close()
    database.close()
    await rm(folder, { recursive: true, force: true })
  })
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/connectors/datasources`
  const { port } = database.address() as AddressInfo
  const ask = (method: string, path = '', body?: object) =>
    fetch(url + path, { method, ...(body && { body: JSON.stringify(body) }) })
  return { ask, given: { connector_id: 'mysql', name: 'Orders', host: '127.0.0.1', port } }
}

test('of two changes at once one is refused, and what was deleted meanwhile stays away', async () => {
  const { ask, given } = await start()
  const { id, status } = asRecord(parseJson(await (await ask('POST', '', given)).text()))
  expect(status).toBe('verified')

  // Both name revision 1, which a new connection has, so whichever is stored first makes the other
  // stale.
  const rename = (name: string) => ask('PATCH', `/${asText(id)}`, { name, expected_revision: 1 })
  const answers = await Promise.all([rename('Sales'), rename('Stock')])
  expect(new Set(answers.map((answer) => answer.status))).toEqual(new Set([200, 409]))

  // If the deletion comes first, the retry must not store the connection again. If the retry comes
  // first, its result is deleted. Either way the list ends up empty.
  await Promise.all([
    ask('POST', `/${asText(id)}/validation-retry`),
    ask('DELETE', `/${asText(id)}`),
  ])
  expect(await (await ask('GET')).json()).toEqual([])
})
