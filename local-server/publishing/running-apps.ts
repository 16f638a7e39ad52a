import type { AddressInfo } from 'node:net'
import { inside, isFile } from '../../node/files'
import { admitOwnPerson } from '../../node/http/own-person'
import { notFound, refuse } from '../../node/http/replies'
import { serve } from '../../node/http/serve'
import type { Artifact } from '../store/artifacts'

/** Starts each app once, at an address of its own, where it runs for as long as this server does. */
export function openRunningApps(): (app: Artifact) => Promise<string> {
  const addresses = new Map<string, Promise<string>>()
  return (app) => {
    const address = addresses.get(app.id) ?? start(app)
    addresses.set(app.id, address)
    return address
  }
}

async function start({ folder, file }: Artifact): Promise<string> {
  let host = ''
  const server = serve(async ({ headers }, { pathname }) => {
    // Pages of other sites can make their names point here.
    if (headers.host !== host) return refuse(421, 'This app has another address.')
    const path = await inside(folder, decodeURIComponent(pathname).slice(1) || file)
    return path && (await isFile(path)) ? { kind: 'file', path } : notFound('This file')
  })
  await new Promise<void>((resolve) => admitOwnPerson(server).listen(0, '127.0.0.1', resolve))
  server.unref()
  host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return `http://${host}`
}
