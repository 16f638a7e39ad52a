import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { isMissing } from '../../node/fs-retry'
import { briselEnvPathIn, readEnvFileAt } from './brisel-home'
import { listOrgSegments, ORGS_DIR } from './org-stores'

/** The project of tasks that name none. The server makes its folder by itself. */
const GIVEN_PROJECT = 'general'
/** What the server notes from its first start and from a sign-in on. */
const OWN_NOTES: readonly string[] = ['projects.json', 'settings.json', 'comments-author.json']

/**
 * Whether somebody has worked in a root since it was made. That a server has started there says
 * nothing. What can't be read counts as work: nobody may lose it unasked.
 */
export function holdsMadeWork(accountRoot: string): boolean {
  const stores = listOrgSegments(accountRoot).map((org) => join(accountRoot, ORGS_DIR, org))
  try {
    return holdsOwnKey(accountRoot) || [accountRoot, ...stores].some(hasWork)
  } catch {
    return true
  }
}

/** A provider's key that the person typed in. A sign-in brings its own. */
const holdsOwnKey = (accountRoot: string): boolean =>
  [...readEnvFileAt(briselEnvPathIn(accountRoot))].some(
    ([name, value]) => name.endsWith('_API_KEY') && !name.includes('QUORL') && value.trim() !== '',
  )

function hasWork(root: string): boolean {
  const kept = ['files', 'memory', 'skills', 'data-vault'].map((name) => join(root, name))
  return (
    entriesOf(join(root, 'projects')).some(({ name }) => name !== GIVEN_PROJECT) ||
    holdsFile(join(root, 'projects', GIVEN_PROJECT)) ||
    holdsFile(join(root, 'server'), OWN_NOTES) ||
    kept.some((folder) => holdsFile(folder))
  )
}

const holdsFile = (folder: string, except: readonly string[] = []): boolean =>
  entriesOf(folder).some((entry) =>
    entry.isDirectory() ? holdsFile(join(folder, entry.name)) : !except.includes(entry.name),
  )

function entriesOf(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch (error) {
    if (isMissing(error)) return []
    throw error
  }
}
