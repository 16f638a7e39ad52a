/*
 * Shows a notification through the platform's own command and calls onClick once that command's
 * output tells of a click. The caller gets nothing to await: the work goes on in a promise that
 * notify lets go.
 */
import { run, runPowerShell } from './run'

export interface Notice {
  readonly title: string
  readonly body: string
  readonly onClick?: () => void
}

/** Shows a message of the system. Where the system can't tell of a click, there is none. */
export function notify({ title, body, onClick }: Notice): void {
  void (async () => {
    if (process.platform === 'darwin') {
      const script = `on run {theTitle, theText}
        display notification theText with title theTitle
      end run`
      await run(['osascript', '-e', script, title, body])
    } else if (process.platform === 'win32') {
      const shown = await runPowerShell(showOnWindows, { BRISEL_TITLE: title, BRISEL_TEXT: body })
      if (shown?.output.trim() === 'clicked') onClick?.()
    } else {
      // With an action, notify-send waits and prints the action's name when it is chosen, here
      // "default".
      const action = onClick ? ['--action=default=Open'] : []
      // The "--" ends the options, so a title such as "-t" stays text.
      const shown = await run(['notify-send', '--app-name=Brisel', ...action, '--', title, body])
      if (shown?.output.trim() === 'default') onClick?.()
    }
  })()
}

/**
 * DoEvents lets the click arrive while the script waits, for 15 seconds at the longest. Dispose
 * then takes the icon away.
 */
const showOnWindows = `
  Add-Type -AssemblyName System.Windows.Forms, System.Drawing
  $icon = New-Object System.Windows.Forms.NotifyIcon
  $icon.Icon = [System.Drawing.SystemIcons]::Information
  $icon.Visible = $true
  Register-ObjectEvent $icon BalloonTipClicked -SourceIdentifier clicked
  $icon.ShowBalloonTip(10000, $env:BRISEL_TITLE, $env:BRISEL_TEXT, 'None')
  $until = (Get-Date).AddSeconds(15)
  while ((Get-Date) -lt $until) {
    [System.Windows.Forms.Application]::DoEvents()
    if (Get-Event -SourceIdentifier clicked -ErrorAction SilentlyContinue) {
      [Console]::Write('clicked')
      break
    }
    Start-Sleep -Milliseconds 100
  }
  $icon.Dispose()`
