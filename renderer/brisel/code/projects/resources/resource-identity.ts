/** How folders and repositories are told apart and called. */
import type { CodeProjectResource } from '../../../api/coding/records/projects'

/** The same for every way to write the address of one repository. */
export const normalizeRepositoryUrl = (address: string): string =>
  address
    .trim()
    .replace(/^ssh:\/\/git@/i, 'https://')
    .replace(/^git@([^:]+):/i, 'https://$1/')
    .replace(/\/+$/, '')
    .replace(/\.git$/i, '')
    .toLowerCase()

export const isRepositoryAddress = (address: string): boolean =>
  /^(?:https:\/\/|ssh:\/\/|git@)\S+$/i.test(address)

/**
 * The slashes go first: `atlas.git/` becomes `atlas.git` and then `atlas`. The other way round the
 * ending would stay.
 */
const withoutEnd = (place: string): string => place.replace(/[/\\]+$/, '').replace(/\.git$/i, '')

/**
 * `findLast(Boolean)` skips the empty piece after a closing separator. Nothing but separators
 * gives undefined, and the callers bring their own fallback.
 */
const lastPart = (place: string, separators: RegExp): string | undefined =>
  place.split(separators).findLast(Boolean)

export function makeResourceId(place: string): string {
  const name = lastPart(withoutEnd(place), /[/\\]/) ?? 'resource'
  // `My App!` becomes `my-app-` and then `my-app`.
  const plain = name
    .toLowerCase()
    .replaceAll(/[^a-z\d_-]+/g, '-')
    .replaceAll(/^-|-$/g, '')
  // A name without a usable character falls back to `resource`. The random end keeps two folders
  // of the same name apart.
  return `${plain || 'resource'}-${crypto.randomUUID().slice(0, 8)}`
}

export const folderName = (path: string): string => lastPart(path, /[/\\]/) ?? 'Folder'

export const repositoryNameFromUrl = (address: string): string =>
  lastPart(withoutEnd(address), /[/:]/) ?? 'Repository'

export const resourceLocation = (resource: CodeProjectResource): string =>
  resource.kind === 'repository'
    ? resource.source_url || resource.local_path || resource.name
    : (resource.path ?? '')
