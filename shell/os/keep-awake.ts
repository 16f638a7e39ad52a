import type { Off } from '../types'
import { holdOpen, powerShellArguments } from './run'

/**
 * GNOME asks nobody but its own session manager before it sends an idle machine to sleep. Elsewhere
 * this ends at once, or isn't there. It takes "--inhibit=suspend" for the command to run.
 */
const gnomeHolder = [
  'gnome-session-inhibit',
  '--inhibit',
  'suspend',
  '--app-id',
  'Brisel',
  '--reason',
  'A task is running',
  'cat',
]

/**
 * Each command keeps the machine from sleeping by itself until its input closes. The screen may go
 * dark, and a person can still send the machine to sleep.
 */
const holders: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ['systemd-inhibit', '--what=idle', '--who=Brisel', '--why=A task is running', 'cat'],
  darwin: ['caffeinate', '-i', 'cat'],
  win32: [
    'powershell.exe',
    ...powerShellArguments(`
      $power = Add-Type -PassThru -Name Power -MemberDefinition '
        [DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
      [void]$power::SetThreadExecutionState([uint32]'0x80000001')
      [void][Console]::In.ReadToEnd()`),
  ],
}

/** @param onLost called once nothing holds the machine any more: few have both of Linux's holders */
export function keepAwake(onLost: () => void): Off {
  const holder = holders[process.platform]
  if (!holder) return () => {}
  const holding = new Set(process.platform === 'linux' ? [holder, gnomeHolder] : [holder])
  const ends = [...holding].map((command) =>
    holdOpen(command, undefined, () => {
      if (holding.delete(command) && holding.size === 0) onLost()
    }),
  )
  return () => ends.forEach((end) => end())
}
