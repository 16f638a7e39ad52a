import { sharedTranslator } from '../../../../lib/i18n'

/** A path that the agent told, with what can be done with it. */
export interface OutputPath {
  readonly rawPath: string
  /** Where the file lies on this machine. Empty where nothing may be done with it. */
  readonly canonicalPath: string
  /** Short, for people. */
  readonly displayPath: string
  readonly actionDisabledReason: string
}

type Maybe = string | null | undefined

const withSlashes = (path: string): string => path.replaceAll('\\', '/')
const segmentsOf = (path: string): readonly string[] =>
  path.split(/[/\\]+/).filter((segment) => segment !== '')
const isAbsolute = (path: string): boolean => /^(?:\/|[A-Za-z]:[/\\]|\\\\)/.test(path)

/** The agent's folders say nothing to people: what lies in them is named from there on. */
function shorten(path: string, isRelative: boolean): string {
  const segments = segmentsOf(withSlashes(path).replace(/^\.\//, ''))
  const at = segments.findLastIndex(
    (segment, index) =>
      index < segments.length - 1 &&
      (segment === '.vekko' || (isRelative && index === 0 && segment === 'vekko')),
  )
  if (at === -1) return path
  const rest = segments.slice(at + 1)
  const isKnown = rest.length > 1 && (rest[0] === 'artifacts' || rest[0] === 'output')
  return isKnown ? rest.slice(1).join('/') : (rest.at(-1) ?? path)
}

function withinProject(path: string, folder: string): string {
  const root = withSlashes(folder).replace(/\/+$/, '')
  const whole = withSlashes(path)
  return root !== '' && whole.startsWith(`${root}/`) ? whole.slice(root.length + 1) : ''
}

function join(folder: string, path: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/'
  return [folder.replace(/[/\\]+$/, ''), ...segmentsOf(path)].join(separator)
}

/** Tells where a file of the agent lies, and why nothing can be done with it when that is so. */
export function classifyOutputPath(path: Maybe, projectPath: Maybe): OutputPath {
  const t = sharedTranslator('projects')
  const rawPath = (path ?? '').trim()
  const folder = (projectPath ?? '').trim()
  const off = (displayPath: string, actionDisabledReason: string): OutputPath => ({
    rawPath,
    canonicalPath: '',
    displayPath,
    actionDisabledReason,
  })
  const usable = (canonicalPath: string, displayPath: string): OutputPath => ({
    rawPath,
    canonicalPath,
    displayPath,
    actionDisabledReason: '',
  })
  if (rawPath === '') return off('', t('messages.artifactPaths.noPath'))
  if (isAbsolute(rawPath)) {
    const inside = withinProject(rawPath, folder)
    return usable(rawPath, inside ? shorten(inside, true) : shorten(rawPath, false))
  }
  const displayPath = shorten(rawPath, true)
  if (folder === '') return off(displayPath, t('messages.artifactPaths.relativeNoProject'))
  const relative = withSlashes(rawPath).replace(/^\.\//, '')
  if (relative.split('/').some((segment) => segment === '.' || segment === '..')) {
    return off(displayPath, t('messages.artifactPaths.outsideProject'))
  }
  // Agents leave out the dot of their own folder.
  return usable(join(folder, relative.replace(/^vekko\/output\//, '.vekko/output/')), displayPath)
}
