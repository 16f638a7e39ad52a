/** How a task begins in the repositories of its project. */
import { sharedTranslator } from '../../../../lib/i18n'

/** In the words of the server. */
export interface RepositorySetup {
  /** The task's own branch. Null: the server finds a name. */
  readonly branch: string | null
  /** Where each repository starts from, by resource. */
  readonly base_branches: Readonly<Record<string, string>>
  readonly include_local_changes: boolean
}

export interface AppliedSetup {
  readonly setup: RepositorySetup
  /** It asks for nothing of its own: a task in the person's folders does as well. */
  readonly isPlain: boolean
}

export const USUAL_SETUP: RepositorySetup = {
  branch: null,
  base_branches: {},
  include_local_changes: false,
}

export const EXAMPLE_BRANCH = 'feat/repo-status'
const LONGEST = 255

// oxlint-disable-next-line no-control-regex -- git refuses them, and people paste them
const FORBIDDEN = /[\s~^:?*[\\\u0000-\u001F\u007F]|\.\.|@\{/

const isPart = (part: string): boolean =>
  part !== '' && !part.startsWith('.') && !part.endsWith('.lock')

const isBranchName = (name: string): boolean =>
  name.length <= LONGEST &&
  !['HEAD', '@'].includes(name) &&
  !name.startsWith('-') &&
  !name.endsWith('.') &&
  !FORBIDDEN.test(name) &&
  name.split('/').every(isPart)

/** What is wrong with the name of a branch. Empty where git takes it, or where there is none. */
export const validateBranchName = (name: string): string =>
  name === '' || isBranchName(name)
    ? ''
    : sharedTranslator('code')('repositorySetup.invalidBranch', { example: EXAMPLE_BRANCH })
