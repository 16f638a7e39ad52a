import { expect, test } from 'vitest'
import { closeOpenMarks } from './open-marks'

test.each([
  ['So **Feb', 'So **Feb**'],
  ['So **Feb*', 'So **Feb**'],
  ['So *Feb', 'So *Feb*'],
  ['So *', 'So '],
  ['*', '*'],
  ['* So', '* So'],
  ['*So* it, 2*3', '*So* it, 2*3'],
  ['これは*重要*です', 'これは*重要*です'],
  ['*Really?*, *he', '*Really?*, *he*'],
  ['So *a *b', 'So *a *b*'],
  ['``', ''],
  ['これは**重要', 'これは**重要**'],
  ['So **', 'So '],
  ['**So** it', '**So** it'],
  ['| Feb | **12', '| Feb | **12**'],
  ['Run `npm', 'Run `npm`'],
  ['Run `', 'Run '],
  ['Run **`npm', 'Run **`npm`**'],
  ['Run `a ** b` now', 'Run `a ** b` now'],
  ['See [the report](https://a.te', 'See the report'],
  ['See **[the report](https://a.te', 'See **the report**'],
  ['See ![a cat](https://a.te', 'See '],
  ['See [it](https://a.test)', 'See [it](https://a.test)'],
  ['**a\n2**3 is', '**a\n2**3 is'],
  ['- ```py\n  a **b', '- ```py\n  a **b'],
  ['- ```py\n  a\n  ```', '- ```py\n  a\n  ```'],
  ['```\na\n```\n**b', '```\na\n```\n**b**'],
])('%j is drawn as %j while more may come', (text, drawn) => {
  expect(closeOpenMarks(text)).toBe(drawn)
})
