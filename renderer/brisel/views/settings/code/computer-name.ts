/** Names and facts of the computers that run code tasks. */
import { sharedTranslator } from '../../../../lib/i18n'
import type { CodeComputer } from '../../../api/coding/records/computers'

const MOST_CHARACTERS = 120

/**
 * A name that can stand between quotes in any shell's command line. A mark that belongs to a letter
 * goes with it.
 */
export function sanitizeComputerName(text: string): string {
  const clean = text
    .replaceAll(/[^\p{L}\p{M}\p{Nd} ._'-]/gu, '')
    .replaceAll(/\s+/g, ' ')
    .trim()
    .replace(/^-+/, '')
  const characters = Array.from(clean)
  let end = Math.min(characters.length, MOST_CHARACTERS)
  while (end > 0 && /^\p{M}/u.test(characters[end] ?? '')) end -= 1
  return characters.slice(0, end).join('').trim()
}

export const COMPUTER_PLATFORMS = [
  { value: 'darwin', label: 'Mac' },
  { value: 'windows', label: 'Windows' },
  { value: 'linux', label: 'Linux' },
] as const
export type ComputerPlatform = (typeof COMPUTER_PLATFORMS)[number]['value']

const DEFAULT_NAMES = {
  darwin: 'connectComputer.defaultNameMac',
  windows: 'connectComputer.defaultNameWindows',
  linux: 'connectComputer.defaultNameLinux',
} as const

export const defaultComputerName = (platform: ComputerPlatform): string =>
  sharedTranslator('settingsTools')(DEFAULT_NAMES[platform])

/** Whether only this machine can reach an address. */
export function isLoopbackOrigin(origin: string): boolean {
  const host = URL.canParse(origin) ? new URL(origin).hostname.replace(/^\[|\]$/g, '') : ''
  return /^127(?:\.\d{1,3}){3}$/.test(host) || host === 'localhost' || host === '::1'
}

/** A code with one of these could do more in a shell than name a computer. */
const UNSAFE_IN_QUOTES = /["$`\\\r\n]/

/** What is run on the other computer. Empty where there is nothing that can be run. */
export function setupCommand(origin: string, code: string, name: string): string {
  if (code === '' || isLoopbackOrigin(origin) || UNSAFE_IN_QUOTES.test(code + origin)) return ''
  return `brisel-code-runtime --server "${origin}" --code "${code}" --name "${name}"`
}

const PLATFORM_NAMES: Readonly<Record<string, string>> = { darwin: 'macOS', windows: 'Windows' }

interface Described {
  readonly capabilities?: Partial<CodeComputer['capabilities']>
}

export function computerSummary({ capabilities = {} }: Described): string {
  const { platform = '', architecture = '', runtime_version: version = '' } = capabilities
  const runtime = version
    .replace(/^brisel-code-runtime-?/, 'Runtime ')
    .replace(/^brisel-desktop-?/, 'Desktop ')
  return [
    PLATFORM_NAMES[platform] ?? 'Linux',
    architecture === 'arm64' ? 'Apple silicon' : architecture,
    runtime.trim(),
  ]
    .filter(Boolean)
    .join(' · ')
}

export function lastSeenText(seenAt: string | undefined, now = Date.now()): string {
  const t = sharedTranslator('settingsTools')
  const seconds = Math.max(0, Math.floor((now - Date.parse(seenAt ?? '')) / 1000)) || 0
  if (seconds < 20) return t('computers.seenJustNow')
  if (seconds < 60) return t('computers.seenSecondsAgo', { count: seconds })
  const minutes = Math.floor(seconds / 60)
  return minutes < 60
    ? t('computers.seenMinutesAgo', { count: minutes })
    : t('computers.seenHoursAgo', { count: Math.floor(minutes / 60) })
}
