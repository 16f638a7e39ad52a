import { existsSync } from 'node:fs'
import type { Server as HttpServer } from 'node:http'
import type { AddressInfo, Server } from 'node:net'
import { join } from 'node:path'
import type { TlsOptions } from 'node:tls'
import { admitOwnPerson } from '../../node/http/own-person'
import { withTls } from '../../node/http/with-tls'
import { createHostedService } from './service'

const DEFAULT_PORT = 26_880

/**
 * The hosted page, where it has been built. Behind its sign-in, which asks for no password, stand whole local
 * servers: a trial of the desktop has no use for them.
 */
const page = join(import.meta.dirname, '../web')
const showsPage = !process.send && existsSync(page)

const service = createHostedService({
  folder: process.env.BRISEL_HOSTED_DIR ?? null,
  ...(showsPage && { page }),
})

/** `BRISEL_HOSTED_PORT` 0 takes a free port; the first line of output names it either way. */
function listen(server: HttpServer): void {
  server.once('error', (error) => {
    console.error(`hosted-service: ${error.message}`)
    process.exit(1)
  })
  admitOwnPerson(server).listen(
    Number(process.env.BRISEL_HOSTED_PORT ?? DEFAULT_PORT),
    '127.0.0.1',
    () => {
      const { port } = server.address() as AddressInfo
      console.log(`hosted-service on http://127.0.0.1:${port}`)
      // The page was built for this port, and looks for its sign-in there.
      if (showsPage && port === DEFAULT_PORT) {
        console.log(`The hosted page: http://brisel.localhost:${DEFAULT_PORT}`)
      }
    },
  )
}

service.catch((error: unknown) => {
  console.error(`hosted-service: ${String(error)}`)
  process.exit(1)
})
if (process.send) {
  // Part of a trial, which hands over a port of its own. Who comes early waits, not the trial.
  process.once('message', (certificate: TlsOptions, port: Server) => {
    // Apps take an organisation's pictures by https alone.
    void service.then((server) => admitOwnPerson(withTls(server, certificate)).listen(port))
  })
  process.on('disconnect', () => process.exit())
} else void service.then(listen)
