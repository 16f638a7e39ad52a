import { readFileSync, writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { makeCertificate } from '../../../scripts/certificate.mjs'
import { createHostedService } from '../../../stand-ins/hosted-service/service'
import { withTls } from '../../../node/http/with-tls'

/** A folder that goes with the test. */
export async function temporaryFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-account-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

interface OpenSession {
  readonly refreshToken: string
}

export interface Hosted {
  readonly url: string
  readonly folder: string
  /** The file with the certificate that the service shows by https. */
  readonly authorities: string
  /** How the service behaves from now on; what is not named goes back to normal. */
  readonly wish: (wishes?: object) => Promise<unknown>
  /** Who is signed in there. */
  readonly sessions: () => readonly OpenSession[]
}

/**
 * A hosted service to sign in to. It ends with the test.
 * @param page the folder of a hosted page to serve as well
 */
export async function startHosted(page?: string): Promise<Hosted> {
  const folder = await temporaryFolder()
  const service = await createHostedService({ folder, page })
  const certificate = makeCertificate()
  const authorities = join(folder, 'authorities.pem')
  writeFileSync(authorities, certificate.cert)
  const server = withTls(service, certificate)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    service.closeAllConnections()
    server.close()
  })
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url,
    folder,
    authorities,
    wish: (wishes = {}) => fetch(`${url}/trial`, { method: 'PUT', body: JSON.stringify(wishes) }),
    sessions() {
      const state = JSON.parse(readFileSync(join(folder, 'hosted-service.json'), 'utf8')) as {
        readonly sessions: readonly OpenSession[]
      }
      return state.sessions
    },
  }
}
