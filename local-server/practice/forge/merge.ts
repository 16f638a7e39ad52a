import { NOBODY } from '../../workbench/git/bring-changes'
import { askGit, git } from '../../workbench/git/git'
import { Refusal } from '../../workbench/refusal'
import type { PullRequest } from './records'
import { withCheckout } from './repositories'
import type { Repository } from './repositories'

/** Brings exactly the commit that was looked at into the base branch. */
export async function merge(repository: Repository, request: PullRequest) {
  const { base, branch, head, number, title } = request
  const before = (await git(repository.path, ['rev-parse', `refs/heads/${base}`])).trim()
  await withCheckout(repository, before, async (folder) => {
    const message = `Merge pull request #${number} from ${branch}\n\n${title}`
    const how = ['merge', '--quiet', '--no-ff', `--message=${message}`, head]
    await git(folder, how, { env: NOBODY }).catch(async (error: unknown) => {
      const files = await askGit(folder, ['diff', '--name-only', '--diff-filter=U'])
      if (!files) throw error
      const names = files.split('\n').join(', ')
      throw new Refusal(409, `${branch} has a conflict with ${base} in ${names}.`)
    })
    // Refused where somebody else has merged meanwhile.
    await git(folder, ['push', '--quiet', 'origin', `HEAD:refs/heads/${base}`])
  })
}
