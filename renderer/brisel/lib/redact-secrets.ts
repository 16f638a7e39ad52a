/** Takes credentials out of a text before it is shown or copied. */
const GONE = '[redacted]'

const SCHEMES =
  'bearer|basic|digest|token|negotiate|ntlm|apikey|api-key|key|ssws|dpop|gnap|hoba|mutual|vapid|aws4-hmac-sha256|scram-sha-1|scram-sha-256'
const SECRET_WORDS =
  '(?:(?:api|secret|private|signing|encryption|access|auth)[_-]?)?key|secret|password|passwd|pwd|token|credential|cookie|session|signature'
const NAMED = `((?:^|[^\\w/-])[\\w-]*?(?:${SECRET_WORDS})(?:\\\\*["'])?[ \\t]*[=:][ \\t]*)`

/** In this order: what an earlier rule has replaced, a later one leaves as it is. */
const RULES: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // The scheme is looked for from its end: from its beginning, a long word would be read for each letter.
  [/(:\/\/(?<=[a-z][a-z\d+.-]*:\/\/)[^\s:/@]*:)[^\s/@]+(?=@)/gi, `$1${GONE}`],
  [
    new RegExp(
      `(authorization(?:\\\\*["'])?[ \\t]*[=:][ \\t]*(?:\\\\*["'])?(?:(?:${SCHEMES})[ \\t]+)?)[^\\r\\n]+`,
      'gi',
    ),
    `$1${GONE}`,
  ],
  [/(\bbearer\s+)[\w.~+/-]{8,}={0,2}/gi, `$1${GONE}`],
  [/\b[spr]k-[\w-]{8,}/g, GONE],
  [/\bgh[pousr]_[A-Za-z\d]{16,}/g, GONE],
  [/(?<![A-Za-z\d-])AIza[\w-]{35}(?![\w-])/g, GONE],
  [new RegExp(`${NAMED}(\\\\*["'])[^\\r\\n]*`, 'gim'), `$1$2${GONE}`],
  [new RegExp(`${NAMED}(?!\\[redacted\\])[^\\s"',;]+`, 'gim'), `$1${GONE}`],
]

export const redactSecrets = (text: string | null | undefined): string =>
  RULES.reduce((left, [pattern, replacement]) => left.replace(pattern, replacement), text ?? '')
