import { join } from 'node:path'
import { build, type Rolldown } from 'vite'

const root = join(import.meta.dirname, '../../..')

/** A module of the page as one script, which puts all that it exports on `name`. */
export async function bundle(entry: string, name: string): Promise<string> {
  const lib = { entry: join(root, entry), formats: ['iife' as const], name }
  const built = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, minify: false, lib },
  })
  const [output] = [built].flat() as Rolldown.RolldownOutput[]
  return output?.output[0].code ?? ''
}
