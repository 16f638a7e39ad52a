/** Sign-ins that a form has begun in the person's browser. */
import type { BuiltInOAuthOptions, OAuthConnectOptions } from '../../../../shared/ipc-records'
import { host } from '../../../platform/host'
import { type TaskWork, workOf } from '../store/work'

/** The latest of each task. */
const running = new Map<TaskWork, symbol>()

/** Null for one that was given up, whose form is closed or waits for another sign-in by now. */
export async function signInInBrowser(
  work: TaskWork,
  options: BuiltInOAuthOptions | OAuthConnectOptions,
) {
  const attempt = Symbol('sign-in')
  running.set(work, attempt)
  const isLatest = () => running.get(work) === attempt
  try {
    const result = await host.oauthConnect(options)
    return result.ok || isLatest() ? result : null
  } finally {
    if (isLatest()) running.delete(work)
  }
}

/** For a form that the person closes. */
export function endSignInOf(taskId: string): void {
  if (running.delete(workOf(taskId))) void host.oauthCancel()
}
