import { execFile } from 'node:child_process'
import { findProgram } from '../../../node/find-program'

/** Some systems have these where only an administrator's PATH leads. */
const findTool = (name: string) =>
  ['', '/usr/sbin/', '/sbin/'].map((folder) => findProgram(folder + name)).find(Boolean)

/**
 * Words that start a program in a network of its own, which has a loopback and nothing else. The program keeps the
 * person's name, and their rights to files. Null where this system can't do that, or doesn't let people do it.
 */
export async function wayWithoutNetwork(): Promise<readonly string[] | null> {
  const [unshare, ip] = [findTool('unshare'), findTool('ip')]
  const [user, group] = [process.getuid?.(), process.getgid?.()]
  if (unshare === undefined || ip === undefined || user === undefined) return null
  const raiseLoopback = ['/bin/sh', '-c', '"$0" link set lo up && exec "$@"', ip]
  const asPerson = [unshare, '--user', `--map-user=${user}`, `--map-group=${group}`, '--']
  const way =
    user === 0
      ? // An administrator may do this anyway, and would lose their rights to other people's files.
        [unshare, '--net', '--', ...raiseLoopback]
      : [unshare, '--user', '--map-root-user', '--net', '--', ...raiseLoopback, ...asPerson]
  const key = way.join(' ')
  if (!proven.has(key) && (await works([...way, 'true']))) proven.add(key)
  return proven.has(key) ? way : null
}

/** What has worked once is relied on: where it fails later, so does the program, and nothing gets out. */
const proven = new Set<string>()

const works = ([program = '', ...args]: readonly string[]) =>
  new Promise<boolean>((resolve) => {
    execFile(program, args, { timeout: 20_000 }, (error) => resolve(error === null))
  })
