import { expect, test } from 'vitest'
import { aboutText } from './about-panel'

const lines = (versions: Partial<Parameters<typeof aboutText>[0]>) =>
  aboutText({ shell: '2.26.7.6.1', ui: null, server: null, agent: null, ...versions }).split('\n')

test('names each component that is known', () => {
  expect(lines({})).toContain('UI 2.26.7.6.1 (bundled)')
  expect(lines({ ui: '2.26.7.8.1', server: '0.26.7.6.1' }).slice(-3)).toEqual([
    'App shell 2.26.7.6.1',
    'UI 2.26.7.8.1 (OTA)',
    'Server 0.26.7.6.1',
  ])
  expect(lines({ shell: 'dev' })[0]).toBe('Version dev')
})

test.each([
  ['0.26.7.12.1', false],
  ['0.26.7.13.1', true],
])('warns of a server a week apart: %s', (server, warned) => {
  expect(lines({ server }).at(-1)?.startsWith('⚠')).toBe(warned)
})
