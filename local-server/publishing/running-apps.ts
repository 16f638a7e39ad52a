import type { AddressInfo } from 'node:net'
import { inside, isFile } from '../../node/files'
import { notFound } from '../../node/http/replies'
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
  const server = serve(async (_request, { pathname }) => {
    const path = await inside(folder, decodeURIComponent(pathname).slice(1) || file)
    return path && (await isFile(path)) ? { kind: 'file', path } : notFound('This file')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  server.unref()
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
