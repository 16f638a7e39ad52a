import type { AddressInfo } from 'node:net'
import { inside, isFile } from '../../node/files'
import { admitOwnPerson } from '../../node/http/own-person'
import { notFound, refuse } from '../../node/http/replies'
import { serve } from '../../node/http/serve'
import { isHiddenIn } from '../reading/peoples-files'
import type { Artifact, Artifacts } from '../store/artifacts'

/** Starts each app once, at an address of its own, where it runs for as long as this server does. */
export function openRunningApps(artifacts: Artifacts): (app: Artifact) => Promise<string> {
  const addresses = new Map<string, Promise<string>>()
  return ({ id }) => {
    const address = addresses.get(id) ?? start(() => artifacts.find(id))
    addresses.set(id, address)
    return address
  }
}

/** @param now the app as it is: it can move to another project while it runs */
async function start(now: () => Artifact | undefined): Promise<string> {
  let host = ''
  const server = serve(async ({ headers }, { pathname }) => {
    // Pages of other sites can make their names point here.
    if (headers.host !== host) return refuse(421, 'This app has another address.')
    const app = now()
    if (!app) return notFound('This app')
    const { folder, file } = app
    const asked = decodeURIComponent(pathname).slice(1) || file
    const path = await inside(folder, asked)
    if (!path || (asked !== file && (await isHiddenIn(folder, path)))) return notFound('This file')
    return (await isFile(path)) ? { kind: 'file', path } : notFound('This file')
  })
  await new Promise<void>((resolve) => admitOwnPerson(server).listen(0, '127.0.0.1', resolve))
  server.unref()
  host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return `http://${host}`
}
