import { diagnostic } from '../../shared/diagnostics'

/** What each local server gets told after its start, one thing after another. None keeps back the next. */
export const composeStartedHook =
  (...steps: readonly (() => Promise<unknown>)[]) =>
  async (): Promise<void> => {
    for (const step of steps) {
      await step().catch((error: unknown) =>
        diagnostic('main.app', 'WARNING', 'server_started_hook_step_failed', error),
      )
    }
  }
