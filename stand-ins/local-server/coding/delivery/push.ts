import type { Forge } from '../forge/forge'
import { git } from '../git/git'
import { withSetting } from '../git/settings'

/** Sends one commit to a branch of the repository that the folder came from, and nothing else. */
export function push(
  { repositories: { way } }: Forge,
  folder: string,
  head: string,
  branch: string,
): Promise<string> {
  const env = withSetting(way)
  return git(folder, ['push', '--quiet', 'origin', `${head}:refs/heads/${branch}`], { env })
}
