import type { AddressInfo } from 'node:net'
import { createHostedService } from './service'

const DEFAULT_PORT = 26_880

/** `BRISEL_HOSTED_PORT` 0 takes a free port; the first line of output names it either way. */
const port = Number(process.env.BRISEL_HOSTED_PORT ?? DEFAULT_PORT)

createHostedService({ folder: process.env.BRISEL_HOSTED_DIR ?? null }).then(
  (server) => {
    server.once('error', (error) => {
      console.error(`hosted-service: ${error.message}`)
      process.exit(1)
    })
    server.listen(port, '127.0.0.1', () => {
      const address = server.address() as AddressInfo
      console.log(`hosted-service on http://127.0.0.1:${address.port}`)
    })
  },
  (error: unknown) => {
    console.error(`hosted-service: ${String(error)}`)
    process.exitCode = 1
  },
)
