import { url as inspectorUrl } from 'node:inspector'
import { defaultApp, hasSwitch, isPackaged, isPackagedRun } from '../shell/application'
import { deniedLaunchSwitch, scrubLaunchEnv } from './boot/launch-guard'

// Who reads our output may go before we do, such as a closed terminal. That is no failure of the app.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

/** Decides whether this launch may run, before anything else of the app is loaded. */
const packaged = isPackagedRun({ isPackaged, defaultApp })
scrubLaunchEnv(process.env, packaged)
const denied = deniedLaunchSwitch({
  packaged,
  hasSwitch,
  inspectorActive: inspectorUrl() !== undefined,
})

if (denied !== null) {
  process.stderr.write(`launch-guard: a packaged build does not start with --${denied}\n`)
  process.exitCode = 1
} else if (process.env.VEKKO_HTML_LINT_TARGET) {
  const { runHtmlLint } = await import('./html-lint/html-lint-host')
  await runHtmlLint({ packaged })
} else {
  await startApp().catch(giveUp)
}

async function startApp(): Promise<void> {
  const { startDesktop } = await import('./boot/desktop')
  const desktop = startDesktop()
  // The rest loads once the browser is under way; if that fails, it is the rest that says so.
  await desktop.catch(() => {})
  const { runApp } = await import('./boot/app')
  await runApp(desktop)
}

/** A build that is put together wrongly fails before there is anything of the app to say so. */
async function giveUp(error: unknown): Promise<void> {
  process.exitCode = 1
  const { showError } = await import('../shell/os/dialogs')
  await showError('Brisel cannot start', error instanceof Error ? error.message : String(error))
}
