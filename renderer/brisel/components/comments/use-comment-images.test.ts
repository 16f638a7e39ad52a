import { expect, test } from 'vitest'
import { filterCommentImages } from './use-comment-images'

const file = (name: string, type: string, size = 10) =>
  new File([new Uint8Array(size)], name, { type })

test('only a few small pictures go with a comment, and the first fault is told', () => {
  const png = file('a.png', 'image/PNG')
  const large = file('large.png', 'image/png', 5 * 1024 * 1024 + 1)
  expect(filterCommentImages([large, file('a.pdf', 'application/pdf'), png], 0, 4)).toEqual({
    accepted: [png],
    error: 'large.png is larger than 5 MB.',
  })
  const { accepted, error } = filterCommentImages([png, png, png], 2, 4)
  expect(accepted).toHaveLength(2)
  expect(error).toBe('Up to 4 images per message.')
})
