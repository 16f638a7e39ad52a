import type { Forge } from '../../practice/forge/forge'
import { git } from '../../workbench/git/git'
import { withSettings } from '../../workbench/git/settings'

/** Sends one commit to a branch of the repository that the folder came from, and nothing else. */
export function push(
  { repositories: { way } }: Forge,
  folder: string,
  head: string,
  branch: string,
): Promise<string> {
  const env = withSettings(way)
  return git(folder, ['push', '--quiet', 'origin', `${head}:refs/heads/${branch}`], {
    env,
    withHooks: true,
  })
}
