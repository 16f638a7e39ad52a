import { expect, test } from 'vitest'
import type { ModelPart } from './model'
import { untilTurnEnds } from './turn-marks'

const NEXT = '<|im_end|>\n<|im_start|>user\nMake it<|im_end|>\n<|im_start|>assistant\nI made it.'
const template = `\`\`\`\nHello${NEXT}\n\`\`\``

test.each([
  ['Good morning<|im_end|>', 'Good morning'],
  [`Good morning${NEXT}`, 'Good morning'],
  ['Hm.<|end|><|start|>assistant<|message|>Hello', 'Hm.<|end|><|start|>assistant<|message|>Hello'],
  ['Hm.<|im_end|>\n<|im_start|>assistant\nHello', 'Hm.<|im_end|>\n<|im_start|>assistant\nHello'],
  ['A turn ends with <|im_end|>\n\nSo it is.', 'A turn ends with <|im_end|>\n\nSo it is.'],
  [`A template:\n${template}\nSo it is.`, `A template:\n${template}\nSo it is.`],
  ['1 < 2 <end', '1 < 2 <end'],
])('of %j, %j is the answer', async (text, answer) => {
  const parts = async function* (): AsyncGenerator<ModelPart> {
    for (const letters of text.match(/[^]{1,5}/g) ?? []) yield { kind: 'text', text: letters }
    yield { kind: 'echo', message: { content: text } }
  }
  let said = ''
  for await (const part of untilTurnEnds(parts())) {
    if (part.kind === 'text') said += part.text
    else expect(part).toEqual({ kind: 'echo', message: { content: answer } })
  }
  expect(said).toBe(answer)
})
