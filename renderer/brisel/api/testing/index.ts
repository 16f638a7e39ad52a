import { afterAll, beforeAll, vi } from 'vitest'
import { listenOnLoopback, type Answer, type Asked } from './loopback'
import type * as Api from '../index'

/** The API client before a server that a test answers for. */
export interface ApiTrial {
  /** The client, as screens import it. */
  readonly api: typeof Api
  /** What was asked since the last answer was set. */
  readonly asked: readonly Asked[]
  readonly answer: (next: Answer) => void
  /** Answers everything with one body. */
  readonly answerJson: (body: unknown, status?: number) => void
}

/** Call it once at the top of a test file; the client is there when its tests run. */
export function tryApi(): ApiTrial {
  let respond: Answer = (_, response) => response.writeHead(404).end()
  let close = () => {}
  const trial = {
    api: {} as typeof Api,
    asked: [] as Asked[],
    answer(next: Answer) {
      trial.asked.length = 0
      respond = next
    },
    answerJson(body: unknown, status = 200) {
      trial.answer((_, response) => response.writeHead(status).end(JSON.stringify(body)))
    },
  }
  beforeAll(async () => {
    const server = await listenOnLoopback((asked, response) => {
      trial.asked.push(asked)
      respond(asked, response)
    })
    close = server.close
    // The page of the desktop, whose requests go to the local server's port.
    vi.stubGlobal('vekkotron', { serverPort: server.port })
    vi.stubGlobal('location', { protocol: 'app:', origin: 'null' })
    trial.api = await import('../index')
    // All families are made ready for the first time, which a busy machine takes long for.
  }, 60_000)
  afterAll(() => {
    close()
    vi.unstubAllGlobals()
  })
  return trial
}
