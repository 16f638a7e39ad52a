import { existsSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { createHostedService } from './service'

const DEFAULT_PORT = 26_880

/** `BRISEL_HOSTED_PORT` 0 takes a free port; the first line of output names it either way. */
const port = Number(process.env.BRISEL_HOSTED_PORT ?? DEFAULT_PORT)

/** The hosted page is served where it has been built. */
const page = join(import.meta.dirname, '../web')

// Whoever started it as a part of a trial takes it along.
process.on('disconnect', () => process.exit())

createHostedService({
  folder: process.env.BRISEL_HOSTED_DIR ?? null,
  ...(existsSync(page) && { page }),
}).then(
  (server) => {
    server.once('error', (error) => {
      console.error(`hosted-service: ${error.message}`)
      process.exit(1)
    })
    server.listen(port, '127.0.0.1', () => {
      const address = server.address() as AddressInfo
      console.log(`hosted-service on http://127.0.0.1:${address.port}`)
      // The page was built for this port, and looks for its sign-in there.
      if (existsSync(page) && address.port === DEFAULT_PORT) {
        console.log(`The hosted page: http://brisel.localhost:${DEFAULT_PORT}`)
      }
    })
  },
  (error: unknown) => {
    console.error(`hosted-service: ${String(error)}`)
    process.exitCode = 1
  },
)
