import { personsHome, run, runPowerShell } from './run'
import type { Ran } from './run'

export interface FolderQuestion {
  readonly title?: string
  readonly start?: string
}

/** Answers the chosen folder, or null when the person chose none. Rejects where nothing can ask. */
export async function pickFolder(question: FolderQuestion): Promise<string | null> {
  const title = question.title ?? 'Choose a folder'
  const start = question.start ?? personsHome()
  const answer = await askForFolder(title, start)
  if (!answer)
    throw new Error(
      hasDisplay()
        ? 'To ask for a folder, this desktop needs zenity or kdialog. Install one, then try again.'
        : 'There is no display on which to ask for a folder.',
    )
  // The dialogs end a path with a line break; a folder may end in a blank.
  return answer.code === 0 ? answer.output.replace(/\r?\n$/, '') || null : null
}

function askForFolder(title: string, start: string): Promise<Ran | null> {
  if (process.platform === 'darwin') return run([...appleScript(pickFolderOnMac), title, start])
  if (process.platform === 'win32')
    return runPowerShell(pickFolderOnWindows, { BRISEL_TITLE: title, BRISEL_START: start })
  return runOnScreen(
    ['zenity', '--file-selection', '--directory', `--title=${title}`, `--filename=${start}/`],
    ['kdialog', '--title', title, '--getexistingdirectory', start],
  )
}

/** What each system calls a message that tells of a fault, and one that only tells. */
const MESSAGES = {
  error: { mac: 'stop', windows: 'Error', zenity: '--error', kdialog: '--error' },
  information: { mac: 'note', windows: 'Information', zenity: '--info', kdialog: '--msgbox' },
} as const
type MessageKind = keyof typeof MESSAGES

const show = (kind: MessageKind) => async (title: string, text: string) => {
  const shown = await showMessage(MESSAGES[kind], title, text)
  if (shown?.code !== 0) process.stderr.write(`${title}\n${text}\n`)
}
/** Resolves when the person has closed the message. */
export const showError = show('error')
export const showInformation = show('information')

function showMessage(
  { mac, windows, zenity, kdialog }: (typeof MESSAGES)[MessageKind],
  title: string,
  text: string,
): Promise<Ran | null> {
  if (process.platform === 'darwin') return run([...appleScript(showOnMac(mac)), title, text])
  if (process.platform === 'win32')
    return runPowerShell(showOnWindows(windows), { BRISEL_TITLE: title, BRISEL_TEXT: text })
  return runOnScreen(
    ['zenity', zenity, '--no-markup', `--title=${title}`, `--text=${text}`],
    ['kdialog', '--title', title, kdialog, text],
    ['xmessage', '-center', '-title', title, text],
  )
}

const hasDisplay = () => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** Runs the first of these programs that is there. Without a display, none can show anything. */
async function runOnScreen(...commands: readonly (readonly string[])[]): Promise<Ran | null> {
  if (!hasDisplay()) return null
  for (const command of commands) {
    const ran = await run(command)
    if (ran) return ran
  }
  return null
}

/** Values follow as arguments of the script, so no text can become a part of it. */
const appleScript = (script: string) => ['osascript', '-e', script]

const pickFolderOnMac = `on run {theTitle, theStart}
  activate
  POSIX path of (choose folder with prompt theTitle default location POSIX file theStart)
end run`

const showOnMac = (icon: string) => `on run {theTitle, theText}
  activate
  display dialog theText with title theTitle buttons {"OK"} default button 1 with icon ${icon}
end run`

const pickFolderOnWindows = `
  Add-Type -AssemblyName System.Windows.Forms
  [Console]::OutputEncoding = [System.Text.Encoding]::UTF8
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:BRISEL_TITLE
  $dialog.SelectedPath = $env:BRISEL_START
  $front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
  if ($dialog.ShowDialog($front) -ne 'OK') { exit 1 }
  [Console]::Write($dialog.SelectedPath)`

const showOnWindows = (icon: string) => `
  Add-Type -AssemblyName System.Windows.Forms
  [void][System.Windows.Forms.MessageBox]::Show(
    $env:BRISEL_TEXT, $env:BRISEL_TITLE, 'OK', '${icon}')`
