import { expect, it } from 'vitest'
import type { Session } from '../records'
import { leadsToPerson, withoutNeedlessFolder } from './line-folder'

const task = {
  workspace_path: '/home/me/.app/copies/shop',
  workspaces: [
    {
      source_path: '/home/me/shop',
      workspace_path: '/home/me/.app/copies/shop',
      workspace_kind: 'git_worktree',
    },
  ],
} as unknown as Session

it.each([
  ['cd /home/me/.app/copies/shop && npm test', 'npm test'],
  ['cd "." && npm test', 'npm test'],
  ['cd src && npm test', 'cd src && npm test'],
])('%j begins where it should', (line, plain) => {
  expect(withoutNeedlessFolder(task, line)).toBe(plain)
})

it.each([
  ['cd /home/me/shop && sed -i s/a/b/ a.js', true],
  ['git status; (cd "/home/me/shop/src" && npm run fix)', true],
  ['cd /home/me/.app/copies/shop/src && npm test', false],
  ['cd /d "/home/me/shop" && npm run fix', true],
  ['cat /home/me/shop/a.js', false],
  ['cd /tmp && ls', false],
])('%j leads to the person’s folder: %s', (line, leads) => {
  expect(leadsToPerson(task, line) !== null).toBe(leads)
})
