import { execFile } from 'node:child_process'
import { environmentForPrograms } from '../tools/environment'

const MOST_OUTPUT = 64 * 1024 * 1024

interface GitOptions {
  readonly env?: Readonly<Record<string, string>>
  readonly signal?: AbortSignal | undefined
}

/** What git said when it refused, in its own words. */
export class GitError extends Error {
  constructor(
    readonly code: number | string | null,
    message: string,
  ) {
    super(message)
  }
}

/** For names of files that come from outside: they are names, whatever signs are in them. */
export const LITERALLY = '--literal-pathspecs'

/** Runs the machine's git in a folder. Its messages are English, since some are read here. */
export const git = (cwd: string, args: readonly string[], options: GitOptions = {}) =>
  new Promise<string>((resolve, reject) => {
    const env = { ...environmentForPrograms(), LC_ALL: 'C.UTF-8', ...options.env }
    const given = { cwd, env, maxBuffer: MOST_OUTPUT, signal: options.signal }
    execFile('git', args, given, (error, output, complaint) => {
      if (!error) resolve(output)
      else reject(new GitError(error.code ?? null, messageOf(error, complaint, output)))
    })
  })

/** The same, or null where git refuses: for questions whose answer can be "there is none". */
export const askGit = (cwd: string, args: readonly string[], options?: GitOptions) =>
  git(cwd, args, options).then(
    (output) => output.trimEnd(),
    () => null,
  )

function messageOf(error: Error & { code?: unknown }, complaint: string, output: string) {
  if (error.code === 'ENOENT')
    return 'Git is not installed on this computer, or the folder is gone.'
  const lines = (complaint.trim() || output.trim() || error.message).split('\n')
  return lines
    .filter((line) => !line.startsWith('hint:'))
    .slice(-8)
    .join('\n')
    .replace(/^(fatal|error): /, '')
}
