import { describe, expect, test } from 'vitest'
import { commentAgentRequest } from './agent-request'
import { authorInitials, authorName, commentAge } from './author'
import { joinCommentImages, splitCommentImages } from './images'
import { inOrder, mergeThread, readThread } from './thread'

const thread = (fields: object) => readThread({ id: 'a', version: 1, status: 'open', ...fields })

describe('a thread', () => {
  test('changes once, however often and in whichever order the change comes', () => {
    const now = [thread({ version: 5 })]
    expect(mergeThread(now, thread({ version: 5, status: 'resolved' }))).toBe(now)
    expect(mergeThread(now, thread({ version: 4 }))).toBe(now)
    expect(mergeThread(now, thread({ version: 6, status: 'resolved' }))[0]?.status).toBe('resolved')
    expect(mergeThread(now, thread({ id: 'b' })).map(({ id }) => id)).toEqual(['a', 'b'])
  })

  test('stands before those that are done, and the newest first', () => {
    const at = (id: string, created_at: number, status = 'open') =>
      thread({ id, created_at, status })
    const all = [at('old', 1), at('done', 9, 'resolved'), at('new', 2)]
    expect(inOrder(all).map(({ id }) => id)).toEqual(['new', 'old', 'done'])
  })

  test('is put to the agent with its place and without its pictures', () => {
    const id = `${'a'.repeat(32)}.png`
    const said = thread({
      selector: 'main > h1',
      payload: {
        text: `Too large\n\n![x](brisel-image:${id})`,
        replies: [{ text: 'Half\nof it' }],
      },
    })
    expect(commentAgentRequest(said)).toBe(
      'Address this comment on the element `main > h1`:\n> Too large\n> Half\n> of it',
    )
    const quoted = { ...said, selector: JSON.stringify({ type: 'text-quote', quote: 'the  end' }) }
    expect(commentAgentRequest(quoted)).toContain('on the text “the end”:')
    expect(commentAgentRequest({ ...said, text: 'a'.repeat(5000) })).toHaveLength(4000)
  })
})

test('pictures travel in the text, whatever they are called', () => {
  const id = `${'0'.repeat(32)}.png`
  const text = joinCommentImages(' Look ', [
    { id, name: 'a [b](c)' },
    { id: 'x.png', name: '' },
  ])
  expect(text).toBe(`Look\n\n![a  b  c](brisel-image:${id})`)
  expect(splitCommentImages(text)).toEqual({ body: 'Look', images: [{ id, name: 'a  b  c' }] })
  const short = `![a](brisel-image:${'0'.repeat(31)}.png)`
  expect(splitCommentImages(short)).toEqual({ body: short, images: [] })
})

test.each([
  ['mira.lund@example.com', 'mira.lund', 'ML'],
  ['@example.com', '@example.com', 'EC'],
  ['', 'Anonymous', 'A'],
])('%s is %s, %s', (email, name, initials) => {
  expect(authorName(email)).toBe(name)
  expect(authorInitials(email)).toBe(initials)
})

test.each([
  [44, 'just now'],
  [45, '1 min ago'],
  [3599, '60 mins ago'],
  [86_399, '24 hours ago'],
])('%s seconds ago is %s', (seconds, expected) => {
  expect(commentAge(1_000_000, 1_000_000 + seconds * 1000)).toBe(expected)
})
