import { expect, test } from 'vitest'
import { createBlock } from '../new-block'
import { blocksMarkdown } from './markdown'

test('code that shows how code is marked stays in one piece', () => {
  const code = 'Write:\n```\nnpm test\n```'
  const blocks = [createBlock('code', { language: 'md', code })]
  expect(blocksMarkdown({ blocks })).toBe(`\`\`\`\`md\n${code}\n\`\`\`\``)
})
