/** What `spawn` and `execFile` need to start a program whose arguments no shell may read. */
export interface Startable {
  readonly file: string
  readonly args: readonly string[]
  readonly options: { readonly windowsVerbatimArguments?: true; readonly cwd?: string | undefined }
}

/**
 * For programs that are started by their name alone. Windows looks for those in the folder that they are to run in,
 * which a stranger may have filled, and then on PATH. Other systems know no such folder, and change nothing.
 */
export const AWAY_FROM_STRANGERS = { cwd: process.env.SystemRoot } as const

const BATCH = /\.(?:cmd|bat)$/i
/** Inside quotes these alone mean something to the interpreter of batch files. */
const UNSAFE = /["%\r\n]/

/**
 * On Windows a tool may be a batch file, which only the system's command interpreter can run. It
 * would read the arguments as commands, so each goes in quotes, and what would leave them is refused.
 */
export function startable(
  file: string,
  args: readonly string[],
  platform: NodeJS.Platform = process.platform,
): Startable {
  if (platform !== 'win32' || !BATCH.test(file)) {
    return { file, args, options: /[\\/]/.test(file) ? {} : AWAY_FROM_STRANGERS }
  }
  return shellLine([file, ...args].map(quoted).join(' '))
}

/** A line for the command interpreter of Windows. It takes off the outer quotes, and reads the rest as it stands. */
export const shellLine = (line: string): Startable => ({
  file: process.env['ComSpec'] || 'cmd.exe',
  args: ['/d', '/s', '/v:off', '/c', `"${line}"`],
  options: { windowsVerbatimArguments: true },
})

function quoted(text: string): string {
  if (UNSAFE.test(text)) throw new Error(`A batch file cannot be given this argument: ${text}`)
  // The program behind the batch file takes a backslash before a quote for one that guards it.
  return `"${text.replace(/\\+$/, '$&$&')}"`
}
