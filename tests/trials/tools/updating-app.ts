// The app without its window: it starts its server as always, then takes every update that it finds.
import { runServerChain } from '../../../main/boot/server-chain'
import { isServerRunning } from '../../../main/server/server-state'
import { resolveRendererLoad, servedVersion } from '../../../main/updates/page/ui-cache'
import { createUpdater } from '../../../main/updates/updater'
import { pageUpdater, serverUpdater } from '../../../main/updates/updaters'

/**
 * One line of JSON for each moment. The test of the kills looks for lines that begin with
 * `{"moment":"`, so `moment` has to stay the first key.
 */
const say = (moment: string): void =>
  void process.stdout.write(
    `${JSON.stringify({ moment, isRunning: isServerRunning(), page: servedVersion() })}\n`,
  )

const shell = { phase: 'idle', mode: 'auto', channel: 'preview', currentVersion: '' } as const

resolveRendererLoad()
await runServerChain()
say('started')
const updater = createUpdater({
  page: pageUpdater,
  server: serverUpdater,
  shell: { getSnapshot: () => shell, check: async () => shell },
  getView: () => null,
  getMode: () => 'auto',
  tell: () => {},
  record: () => {},
})
// The poll is awaited, so whoever reads `updated` knows that it is over.
await updater.poll(true)
resolveRendererLoad()
say('updated')
// Keeps the process alive until somebody kills it.
setInterval(() => {}, 1000)
