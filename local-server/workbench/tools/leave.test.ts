import { expect, it } from 'vitest'
import { coveredBy } from './leave'

it.each([
  ['npm test', 'npm test'],
  ['npm test -- --watch', 'npm test'],
  ['npm run build', 'npm run build'],
  ['git log --oneline', 'git log'],
  ['rm -rf dist', 'rm -rf dist'],
  ['sudo npm test', 'sudo npm test'],
  ['npm test; rm -rf /', null],
  ['npm test $(rm x)', null],
  ['npm test\nrm x', null],
  ['npm test > ~/.profile', null],
])('“always” for %j covers %j', (command, covered) => {
  expect(coveredBy(command)).toBe(covered)
})
