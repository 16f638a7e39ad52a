import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { LINT_ORIGIN, serveLintFile } from './html-lint-files'

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'brisel-lint-test-')))
const root = join(folder, 'page')
mkdirSync(join(root, 'img'), { recursive: true })
writeFileSync(join(folder, 'secret.txt'), 'secret')
writeFileSync(join(root, 'img/Logo.PNG'), 'logo')
writeFileSync(join(root, 'ä b.html'), 'page')
symlinkSync(join(folder, 'secret.txt'), join(root, 'out.txt'))
symlinkSync(join(root, 'img/Logo.PNG'), join(root, 'in.png'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ['/img/Logo.PNG', 200, 'image/png'],
  ['/img/logo.png', 404, undefined],
  ['/%C3%A4%20b.html?x=1', 200, 'text/html'],
  ['/in.png', 200, 'image/png'],
  ['/out.txt', 403, undefined],
  ['/%2e%2e%2fsecret.txt', 403, undefined],
  ['/img%2F..%2F..%2Fsecret.txt', 403, undefined],
  ['/img', 404, undefined],
  ['/', 404, undefined],
  ['/%ff', 404, undefined],
  ['/img/Logo.PNG/more', 404, undefined],
])('%s is answered %i', async (path, status, type) => {
  expect(await serveLintFile(root, LINT_ORIGIN + path)).toMatchObject(
    type ? { status, type } : { status },
  )
})

test('another host of the folder is refused', async () => {
  expect(await serveLintFile(root, 'http://other.localhost/in.png')).toEqual({ status: 403 })
})
