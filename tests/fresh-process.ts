/**
 * Tests share processes, which take longer to start than most files run. Each file finds its own as new: no
 * modules, clocks, globals or settings of the one before.
 */
import { vi } from 'vitest'

vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()
vi.unstubAllEnvs()
vi.restoreAllMocks()

const FIRST = Symbol.for('brisel.first-surroundings')
interface Surroundings {
  readonly environment: NodeJS.ProcessEnv
  readonly folder: string
}
const kept = globalThis as { [FIRST]?: Surroundings }
const first = (kept[FIRST] ??= { environment: { ...process.env }, folder: process.cwd() })
for (const name of Object.keys(process.env)) {
  if (!(name in first.environment)) delete process.env[name]
}
Object.assign(process.env, first.environment)
process.chdir(first.folder)
