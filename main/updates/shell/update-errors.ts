/** Whether a fault of the shell's updater may pass by itself. */
export interface ErrorClassification {
  readonly code: string
  readonly recoverable: boolean
}

interface Pattern extends ErrorClassification {
  readonly codes: readonly string[]
  readonly phrases: readonly string[]
}

/** Neither gets better by trying again: the same file is refused again, the same settings fail again. */
const LASTING: readonly Pattern[] = [
  {
    code: 'artifact-verification-failed',
    recoverable: false,
    codes: ['ERR_UPDATER_INVALID_SIGNATURE', 'ERR_CHECKSUM_MISMATCH'],
    phrases: ['not signed by the application owner', 'sha512', 'checksum'],
  },
  {
    code: 'unsupported-install',
    recoverable: false,
    codes: [
      'ERR_UPDATER_INVALID_VERSION',
      'ERR_UPDATER_INVALID_CHANNEL',
      'ERR_UPDATER_INVALID_PROVIDER_CONFIGURATION',
      'ERR_UPDATER_WEB_INSTALLER_DISABLED',
    ],
    phrases: ['unsupported', 'not supported'],
  },
]

/** Codes match as a whole: a certificate that can't be verified is a fault of the network. */
export function defaultClassifyError(error: Error): ErrorClassification {
  const text = `${error.name} ${error.message}`.toLowerCase()
  const given = 'code' in error && typeof error.code === 'string' ? error.code.toUpperCase() : ''
  const found = LASTING.find(
    ({ codes, phrases }) =>
      codes.includes(given) || phrases.some((phrase) => text.includes(phrase)),
  )
  return found
    ? { code: found.code, recoverable: found.recoverable }
    : { code: 'update-request-failed', recoverable: true }
}

export const asError = (error: unknown): Error =>
  error instanceof Error ? error : new Error(String(error))
