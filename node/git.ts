/** Windows' git takes paths of up to 260 characters, unless it is told otherwise. */
export const LONG_PATHS: readonly string[] =
  process.platform === 'win32' ? ['-c', 'core.longpaths=true'] : []

/** A repository can come from anybody, and names programs that run as soon as somebody looks at it. */
export const QUIETLY: readonly string[] = [
  '-c',
  'core.fsmonitor=',
  '-c',
  'core.hooksPath=/dev/null',
  // Nor may a file be refused for its line ends.
  '-c',
  'core.safecrlf=false',
  // A commit with a signature would have the repository's program check it.
  '-c',
  'log.showSignature=false',
  '-c',
  'format.pretty=medium',
]
