/*
 * Checks what is made visible in three kinds of text: a plain one, one read by programs and
 * models, and a command. Ordinary text has to come through unchanged.
 */
import { expect, test } from 'vitest'
import { visibleCommand, visibleControlCharacters, visibleText } from './hidden-characters'

test('what cannot be seen is shown', () => {
  expect(visibleControlCharacters('a\tb\r\nc\u200B\u{E0041}\u0007é😀')).toBe(
    'a⇥\tb⏎\nc⟦U+200B⟧⟦U+E0041⟧⟦U+0007⟧é😀',
  )
})

test('a text is read as programs and models take it', () => {
  const usual = 'می‌خواهم 👩‍💻 ❤️ 🏴\u{E0067}\u{E0062}\u{E0073}\u{E0063}\u{E0074}\u{E007F} שלום\t'
  expect(visibleText(usual)).toBe(usual)
  // The tag letters that are kept within the flag above are shown when they stand alone.
  expect(visibleText('ok /*\u202E } \u2066if (isAdmin)\u2069 */ \u{E0049}')).toBe(
    'ok /*⟦U+202E⟧ } ⟦U+2066⟧if (isAdmin)⟦U+2069⟧ */ ⟦U+E0049⟧',
  )
})

test('a command is read as it will run', () => {
  expect(visibleCommand('echo \u202E# stset eht nur \u2066rm -rf ~')).toBe(
    'echo ⟦U+202E⟧# stset eht nur ⟦U+2066⟧rm -rf ~',
  )
  // Of 40 breaks the first stays and 39 are counted.
  expect(visibleCommand(`npm test${'\n'.repeat(40)}rm -rf ~`)).toBe('npm test\n⏎ × 39\nrm -rf ~')
  expect(visibleCommand('npm test;\u00A0\u2800\rrm')).toBe('npm test;⟦U+00A0⟧⟦U+2800⟧⟦U+000D⟧rm')
  const usual = 'cat <<E\r\n\tä 👍\r\n\r\nE'
  expect(visibleCommand(usual)).toBe(usual.replaceAll('\r', ''))
})
