import { diagnostic } from '../../shared/diagnostics'
import { openQueues } from '../../shared/queues'

const BROWSER_REGISTRATION_PATH = '/api/v1/runtime-credential/browser'
const ANSWER_MS = 10_000

export interface BridgeAddress {
  readonly url: string
  readonly token: string
}
export interface RegistrationDependencies {
  /** The port of a server that has proved to be ours. Keys are sent nowhere else. */
  readonly serverPort: () => number | null
  readonly authHeader: () => Readonly<Record<string, string>>
}

const NONE: BridgeAddress = { url: '', token: '' }

/**
 * Tells the local server where the browser answers, or that it no longer does. Both stay in the server's
 * memory, so each new one is told again.
 */
export class BrowserRegistration {
  readonly #server: RegistrationDependencies
  readonly #turns = openQueues()
  #hasReportedMissingRoute = false

  constructor(server: RegistrationDependencies) {
    this.#server = server
  }

  /** Answers whether the server took it. None overtakes another, so the last word holds. */
  push(address: BridgeAddress | null): Promise<boolean> {
    return this.#turns.take('address', () => this.#send(address ?? NONE))
  }

  async #send(address: BridgeAddress): Promise<boolean> {
    const port = this.#server.serverPort()
    if (port === null) return false
    try {
      const response = await fetch(`http://127.0.0.1:${port}${BROWSER_REGISTRATION_PATH}`, {
        method: 'PUT',
        headers: { 'Content-Type': 'application/json', ...this.#server.authHeader() },
        body: JSON.stringify(address),
        signal: AbortSignal.timeout(ANSWER_MS),
      })
      await response.body?.cancel()
      if (!response.ok) this.#reportRefusal(response.status)
      return response.ok
    } catch (error) {
      warn('browser_register_could_not_reach_the_server', error)
      return false
    }
  }

  /** An older server knows no browser, and says so at each start. */
  #reportRefusal(status: number): void {
    if (status !== 404) return warn('browser_register_the_server_refused_the_browser', { status })
    if (!this.#hasReportedMissingRoute)
      warn('browser_register_the_running_server_has_no_browser_route_it_predates_this_build')
    this.#hasReportedMissingRoute = true
  }
}

const warn = (event: string, ...values: readonly unknown[]): void =>
  diagnostic('main.browser-register', 'WARNING', event, ...values)
