import { host } from '../../../platform/host'

/** Begins when the App mounts in the phone app; elsewhere nothing is there to follow. */
export function watchPhone(): () => void {
  if (!host.isMobileShell) return () => undefined
  const end = import('./push').then(({ followPhone }) => followPhone())
  return () => void end.then((run) => run())
}
