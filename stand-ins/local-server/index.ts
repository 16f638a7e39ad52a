import { SERVER_REFUSAL_PREFIX } from '../../shared/server-launch'
import { createAgent } from './agent/choose'
import { readFirstLine, readLaunch } from './launch'
import { createLocalServer } from './server'
import { VERSION } from './version'

const HANDOFF_TIMEOUT_MS = 10_000

function refuseToStart(reason: string): never {
  console.error(`${SERVER_REFUSAL_PREFIX}${reason}`)
  process.exit(1)
}

async function main() {
  if (process.argv.includes('--version')) {
    console.log(`brisel-server ${VERSION}`)
    return
  }
  const result = readLaunch(process.env, await readFirstLine(process.stdin, HANDOFF_TIMEOUT_MS))
  if (!result.ok) refuseToStart(result.reason)
  const { launch } = result
  const server = await createLocalServer(launch, createAgent(process.env))
  server.http.on('error', (error) => refuseToStart(error.message))
  server.http.listen(launch.port, '127.0.0.1', () => {
    console.log(`brisel-server ${VERSION} listens on port ${launch.port}, data in ${launch.root}`)
  })

  // Turns that run are written down before the program goes.
  const stop = () => {
    void server.turns.stopAll().finally(() => process.exit(0))
  }
  process.once('SIGTERM', stop)
  process.once('SIGINT', stop)
}

main().catch((error: unknown) => refuseToStart(String(error)))
