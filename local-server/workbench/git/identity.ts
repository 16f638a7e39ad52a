import { asText } from '../../../shared/json'
import type { Collection } from '../../../node/collection'
import type { Session } from '../records'
import { Refusal } from '../refusal'
import { askGit } from './git'

export interface Identity {
  readonly name: string
  readonly email: string
}

/** Who commits, for people whose git doesn't know it. */
export interface Identities {
  readonly stored: () => Identity
  readonly store: (identity: Identity) => Promise<void>
  /** For one commit. What git has itself is kept. */
  readonly environmentIn: (folder: string) => Promise<Readonly<Record<string, string>>>
  /** For the agent's own commits, as far as git knows nobody in any folder of the task. */
  readonly lentTo: (session: Session) => Promise<Readonly<Record<string, string>>>
}

const ID = 'git'

export function openIdentities(collection: Collection): Identities {
  const stored = () => {
    const known = collection.get(ID)
    return { name: asText(known?.name), email: asText(known?.email) }
  }
  return {
    stored,
    async store({ name, email }) {
      await collection.put({ id: ID, name, email })
    },
    async environmentIn(folder) {
      const own = stored()
      const name = (await askGit(folder, ['config', 'user.name'])) || own.name
      const email = (await askGit(folder, ['config', 'user.email'])) || own.email
      if (name === '' || email === '') {
        throw new Refusal(409, 'Git needs a name and an email for commits.', 'git_identity_missing')
      }
      return { ...named(name), ...reached(email) }
    },
    async lentTo({ workspaces }) {
      const { name, email } = stored()
      const isKnown = async (setting: string) => {
        const asked = workspaces.map(({ workspace_path: path }) =>
          askGit(path, ['config', setting]),
        )
        return (await Promise.all(asked)).some(Boolean)
      }
      return {
        ...(name !== '' && !(await isKnown('user.name')) && named(name)),
        ...(email !== '' && !(await isKnown('user.email')) && reached(email)),
      }
    },
  }
}

const named = (name: string) => ({ GIT_AUTHOR_NAME: name, GIT_COMMITTER_NAME: name })
const reached = (email: string) => ({ GIT_AUTHOR_EMAIL: email, GIT_COMMITTER_EMAIL: email })
