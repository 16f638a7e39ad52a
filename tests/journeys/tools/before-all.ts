// Makes once what most journeys begin with. Side by side they would all make it at the same time.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startApp } from './app'
import { modelHome } from './set-up-home'

export async function setup(): Promise<void> {
  const isBuilt = existsSync(join(import.meta.dirname, '../../../dist/page.built'))
  if (isBuilt) await modelHome((home) => startApp({ home }))
}
