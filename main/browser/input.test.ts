import { expect, test } from 'vitest'
import { AgentInput } from './input'
import { parseKeyCombo } from './input-keys'

type Sent = Readonly<Record<string, string | number | readonly string[] | undefined>>

function hands(platform: NodeJS.Platform = 'linux', start = { x: 0, y: 0 }) {
  const sent: Sent[] = []
  const input = new AgentInput(
    { send: async (_method, params) => void sent.push(params as Sent) },
    { sleep: async () => undefined, random: () => 0.75 },
    start,
    platform,
  )
  return { input, sent }
}
const press = async (text: string, platform?: NodeJS.Platform) => {
  const { input, sent } = hands(platform)
  const combo = parseKeyCombo(text)
  if (combo) await input.press(combo)
  return sent.map(({ type, key, modifiers, text: typed, commands }) =>
    [type, key, modifiers, typed, commands]
      .flat()
      .filter((part) => part !== undefined)
      .join(' '),
  )
}

test('Keys go down and up as on a keyboard, with what is held', async () => {
  expect(await press('A')).toEqual([
    'rawKeyDown Shift 8',
    'keyDown A 8 A',
    'keyUp A 8',
    'keyUp Shift 0',
  ])
  expect(await press('Control++')).toEqual([
    'rawKeyDown Control 2',
    'rawKeyDown Shift 10',
    'rawKeyDown + 10',
    'keyUp + 10',
    'keyUp Shift 2',
    'keyUp Control 0',
  ])
  expect(await press('Meta+a', 'darwin')).toContain('rawKeyDown a 4 selectAll')
  expect(await press('Control+a', 'darwin')).toContain('rawKeyDown a 2')
})

test('Only exact names of keys are understood', () => {
  const known = ['Enter', 'a', 'Shift+Tab', 'Meta+Enter', '++', 'F12', ' ', 'Alt+Control+`']
  const unknown = ['+', 'Control+', '+a', 'control+a', 'Control+Control+a', 'Return', 'Insert', 'ä']
  expect(known.filter((text) => !parseKeyCombo(text))).toEqual([])
  expect(unknown.filter((text) => parseKeyCombo(text))).toEqual([])
})

test('The pointer moves along a slight curve and lands exactly', async () => {
  const { input, sent } = hands()
  await input.moveTo({ x: 0.5, y: 0 })
  expect(sent).toEqual([])
  await input.moveTo({ x: 2000, y: 0 })
  expect(sent).toHaveLength(28)
  expect(sent.at(-1)).toMatchObject({ x: 2000, y: 0 })
  const bends = sent.map(({ y }) => Math.abs(Number(y)))
  expect(Math.max(...bends)).toBeGreaterThan(10)
  expect(Math.max(...bends)).toBeLessThanOrEqual(40)
  expect(input.position).toEqual({ x: 2000, y: 0 })
})

test('Wheels turn by notches, and clicks count up', async () => {
  const { input, sent } = hands()
  await input.wheel({ x: 0, y: 0 }, 0, 130)
  expect(sent.map(({ deltaY }) => deltaY)).toEqual([65, 65])
  sent.length = 0
  await input.click({ x: 0, y: 0 }, 'left', 2)
  expect(sent.map(({ type, clickCount }) => [type, clickCount])).toEqual([
    ['mousePressed', 1],
    ['mouseReleased', 1],
    ['mousePressed', 2],
    ['mouseReleased', 2],
  ])
})

test('A long text is typed at first and then goes in by the piece, with a look before each', async () => {
  const { input, sent } = hands()
  let looks = 0
  await input.typeText(`a\tä${'b'.repeat(247)}`, async () => void (looks += 1))
  const inserted = sent.filter(({ type }) => type === undefined).map(({ text }) => String(text))
  expect(inserted.map(({ length }) => length)).toEqual([1, 1, 40, 40, 40, 30])
  expect(looks).toBe(104)
})
