import { expect, test } from 'vitest'
import { visibleCommand, visibleControlCharacters } from './hidden-characters'

test('what cannot be seen is shown', () => {
  expect(visibleControlCharacters('a\tb\r\nc\u200B\u{E0041}\u0007é😀')).toBe(
    'a⇥\tb⏎\nc⟦U+200B⟧⟦U+E0041⟧⟦U+0007⟧é😀',
  )
})

test('a command is read as it will run', () => {
  expect(visibleCommand('echo \u202E# stset eht nur \u2066rm -rf ~')).toBe(
    'echo ⟦U+202E⟧# stset eht nur ⟦U+2066⟧rm -rf ~',
  )
  expect(visibleCommand(`npm test${'\n'.repeat(40)}rm -rf ~`)).toBe('npm test\n⏎ × 39\nrm -rf ~')
  expect(visibleCommand('npm test;\u00A0\u2800\rrm')).toBe('npm test;⟦U+00A0⟧⟦U+2800⟧⟦U+000D⟧rm')
  const usual = 'cat <<E\r\n\tä 👍\r\n\r\nE'
  expect(visibleCommand(usual)).toBe(usual.replaceAll('\r', ''))
})
