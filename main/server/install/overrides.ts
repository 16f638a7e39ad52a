import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { withPrivateFolder } from './private-folder'

/** Lends an install the requirements that replace pinned sources, as a variable that names their file. */
export async function withUvOverrides<T>(
  overrides: readonly string[],
  install: (env: Readonly<Record<string, string>>) => Promise<T>,
): Promise<T> {
  if (overrides.length === 0) return install({})
  return withPrivateFolder('brisel-uv-override', async (folder) => {
    const path = join(folder, 'overrides.txt')
    await writeFile(path, overrides.map((line) => `${line}\n`).join(''), { mode: 0o600 })
    return install({ UV_OVERRIDE: path })
  })
}
