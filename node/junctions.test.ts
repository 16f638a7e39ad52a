/*
 * Builds a folder with links of several kinds in a temporary place, copies its modules, and checks
 * where each copied link leads.
 */
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { copyWithJunctions, moved } from './junctions'

test('copied links lead into the copy, by whatever way they name their folder', async () => {
  // The temporary folder may itself be reached through a link, and the results below are compared
  // as real paths.
  const place = realpathSync(mkdtempSync(join(tmpdir(), 'brisel-links-')))
  onTestFinished(() => rmSync(place, { recursive: true, force: true }))
  const own = join(place, 'own')
  const copy = join(place, 'copy')
  const outside = join(place, 'outside')
  const files = ['own/bakery/a.js', 'own/node_modules/.store/salt/a.js', 'outside/a.js']
  // `copy/bakery` has to exist beforehand: only `node_modules` is copied, and the links into
  // `bakery` must find something there.
  for (const file of [...files, 'own/node_modules/.store/tool.js', 'copy/bakery/a.js']) {
    mkdirSync(dirname(join(place, file)), { recursive: true })
    writeFileSync(join(place, file), 'bread')
  }
  const link = (target: string, name: string) =>
    symlinkSync(target, join(own, 'node_modules', name))
  link('../bakery', 'bakery')
  link(join(own, 'node_modules/.store/salt'), 'salt')
  link('.store/tool.js', 'tool.js')
  link(outside, 'far')
  // `outside/way/bakery` is really `own/bakery`. By its name it lies outside, so only comparing
  // real paths shows that it belongs into the copy.
  symlinkSync(own, join(outside, 'way'))
  link(join(outside, 'way/bakery'), 'by-way')
  const modules = join(copy, 'node_modules')
  await copyWithJunctions(join(own, 'node_modules'), modules, (to) => moved(to, own, copy))

  const places = ['bakery', 'salt', 'far', 'by-way'].map((name) =>
    realpathSync(join(modules, name)),
  )
  const bakery = join(copy, 'bakery')
  // `far` keeps its target, since that lies outside `own` by either way of naming it.
  expect(places).toEqual([bakery, join(modules, '.store/salt'), outside, bakery])
  const tool = join(modules, 'tool.js')
  // `lstatSync` does not follow links, so this proves that the link to a file became a file of its
  // own.
  expect([lstatSync(tool).isFile(), readFileSync(tool, 'utf8')]).toEqual([true, 'bread'])
})
