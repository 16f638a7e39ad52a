import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Lends an install the requirements that replace pinned sources, as a variable that names their
 * file. The folder is new and private: in a shared one, another person could choose what we install.
 */
export async function withUvOverrides<T>(
  overrides: readonly string[],
  install: (env: Readonly<Record<string, string>>) => Promise<T>,
): Promise<T> {
  if (overrides.length === 0) return install({})
  const folder = await mkdtemp(join(tmpdir(), 'brisel-uv-override-'))
  try {
    const path = join(folder, 'overrides.txt')
    await writeFile(path, overrides.map((line) => `${line}\n`).join(''), { mode: 0o600 })
    return await install({ UV_OVERRIDE: path })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
