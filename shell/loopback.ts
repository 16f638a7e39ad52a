import type { AddressInfo, Server } from 'node:net'

/** Lets the server listen where only this machine reaches it, and answers on which port. */
export function listenOnLoopback(server: Server): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => resolve((server.address() as AddressInfo).port))
  })
}
