import type { Scene } from './stage'

const FOLDER = 'practice-bakery'

/** A small project with tests of its own and one fault: a dozen costs as much as twelve. */
export const ORDER_PROJECT: readonly (readonly [string, string])[] = [
  [
    'package.json',
    `{
  "name": "practice-bakery",
  "private": true,
  "type": "module",
  "scripts": { "start": "node src/shop.js", "test": "node --test" }
}
`,
  ],
  [
    'README.md',
    `# Practice bakery

Adds up what people order. \`npm test\` checks it, \`npm start\` opens the counter on \`PORT\`.
`,
  ],
  [
    'src/order.js',
    `const PRICES = { rye: 6.4, roll: 0.9, tart: 4.5 }

/** The thirteenth is free: a baker's dozen. */
export function totalOf(order) {
  let total = 0
  for (const [bread, count] of Object.entries(order)) {
    const free = Math.floor(count / 12)
    total += PRICES[bread] * (count - free)
  }
  return Math.round(total * 100) / 100
}
`,
  ],
  [
    'src/shop.js',
    `import { createServer } from 'node:http'
import { totalOf } from './order.js'

/** A page with a baker's dozen, and what it costs. */
createServer((request, response) => {
  response.setHeader('Content-Type', 'text/html; charset=utf-8')
  response.end(\`<h1>Practice bakery</h1><p>13 rolls: \${totalOf({ roll: 13 }).toFixed(2)}</p>\`)
}).listen(Number(process.env.PORT ?? 3000), 'localhost')
`,
  ],
  [
    'test/order.test.js',
    `import assert from 'node:assert/strict'
import { test } from 'node:test'
import { totalOf } from '../src/order.js'

test('adds up different breads', () => assert.equal(totalOf({ rye: 2, tart: 1 }), 17.3))
test('twelve rolls cost twelve times one', () => assert.equal(totalOf({ roll: 12 }), 10.8))
test('the thirteenth roll is free', () => assert.equal(totalOf({ roll: 13 }), 10.8))
`,
  ],
]

export const WRONG = 'Math.floor(count / 12)'
export const RIGHT = 'Math.floor(count / 13)'
const STEPS = [
  'Make the project',
  'Run its tests',
  'Find the fault',
  'Put it right',
  'Run the tests again',
]

/** For who has no project at hand: it makes one, and mends it. */
export const mendSample: Scene = async (stage) => {
  const folder = stage.at(FOLDER)
  const test = `npm --prefix "${folder}" test`
  stage.steps(STEPS, 0)
  await stage.say(
    `I’ll make a small bakery in \`${folder}\`. It has tests, and one of them will fail.`,
  )
  for (const [path, text] of ORDER_PROJECT) {
    // Who plays the scene again finds the files there.
    const { ok } = await stage.read(`${folder}/${path}`)
    if (!ok) await stage.edit(`${folder}/${path}`, '', text)
  }
  stage.steps(STEPS, 1)
  const first = await stage.run(test)
  await stage.listen()
  stage.steps(STEPS, 2)
  await stage.think('**Reading the failing test** Twelve rolls should cost twelve times one.')
  await stage.search('free')
  await stage.read(`${folder}/src/order.js`)
  stage.steps(STEPS, 3)
  const edited = await stage.edit(`${folder}/src/order.js`, WRONG, RIGHT)
  stage.steps(STEPS, 4)
  const last = await stage.run(test)
  await stage.listen()
  stage.steps(STEPS, STEPS.length)
  await stage.say(
    last.ok
      ? edited.ok
        ? 'The thirteenth roll is free now, no longer the twelfth, and all tests pass.'
        : 'The fault was mended before, and all tests pass.'
      : `${first.ok ? 'The tests don’t pass any more:' : 'The tests don’t pass yet:'}\n\n\`\`\`\n${last.text}\n\`\`\``,
  )
}
