/*
 * Runs the comment list against a local server that records requests and plays both the list and
 * the event stream. The first test sends events over the open stream, then cuts it, so that the
 * list has to be read again. The second has the stream refused and checks how edits and removals
 * of a reply are sent and how their answers end up in the list.
 */
import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'
import type { Answering } from '../../api/testing/loopback'

const trial = tryApi()
/**
 * Text and time both carry the version: `one` at 3 reads "one 3" and was updated on 2026-03-03, so
 * a test can tell which copy won.
 */
const thread = (id: string, version: number, more: object = {}) => ({
  id,
  version,
  status: 'open',
  updated_at: `2026-03-0${version}`,
  payload: { text: `${id} ${version}`, author: { user_id: 'ann' }, replies: [] },
  ...more,
})

async function open(onNews?: (text: string) => void) {
  const { createCommentThreads } = await import('./threads')
  const comments = createCommentThreads(() => 'p/a')
  const end = comments.begin(({ text }) => onNews?.(text))
  const texts = () => comments.state.get().threads.map(({ text }) => text)
  return { comments, end, texts }
}

test('a list follows what others say, each change once, and goes on after a break', async () => {
  const news: string[] = []
  let streams: Answering[] = []
  let stored = [thread('one', 1)]
  trial.answer(({ path }, response) => {
    if (path.includes('/stream')) {
      response.writeHead(200, { 'Content-Type': 'text/event-stream' }).write(': open\n\n')
      return void (streams = [...streams, response])
    }
    const answer = { threads: stored, viewer: { user_id: 'me' }, unreadCount: 3 }
    response.writeHead(200).end(JSON.stringify(answer))
  })
  const { end, texts, comments } = await open((text) => news.push(text))
  const tell = (event: object) => streams.at(-1)?.write(`data: ${JSON.stringify(event)}\n\n`)
  await expect.poll(() => streams.length).toBe(1)
  // The newest time in the list that was just read is where the stream is asked to begin.
  expect(trial.asked.at(-1)?.path).toContain('since=2026-03-01')

  tell({ type: 'thread.updated', ...thread('one', 3) })
  // Comes late on purpose: the list keeps version 3, yet it is still told as news. What `me`
  // created next is listed but is no news, as the viewer has the same id.
  tell({ type: 'thread.updated', ...thread('one', 2) })
  tell({ type: 'thread.created', actor_user_id: 'me', ...thread('mine', 1) })
  await expect.poll(texts).toEqual(['one 3', 'mine 1'])
  expect(news).toEqual(['one 3', 'one 2'])
  expect(comments.state.get().unreadCount).toBe(3)
  tell({ type: 'thread.deleted', id: 'mine' })
  await expect.poll(texts).toEqual(['one 3'])

  // What changed during the break is in no event, so `two` can come from a new read of the list
  // alone.
  stored = [thread('one', 3), thread('two', 4)]
  streams.at(-1)?.destroy()
  await expect.poll(texts).toEqual(['one 3', 'two 4'])
  end()
})

test('what somebody said can be changed and taken back, a reply as well', async () => {
  // One body serves as the list and as a single thread, while the 403 for the stream has to end in
  // `expired`.
  trial.answer(({ path }, response) =>
    path.includes('/stream')
      ? response.writeHead(403).end()
      : response.writeHead(200).end(JSON.stringify({ threads: [], ...thread('one', 2) })),
  )
  const { comments, end, texts } = await open()
  await expect.poll(() => comments.state.get().expired).toBe(true)
  trial.answerJson(thread('one', 3))
  // A blank text is turned down before any request, which is why the requests below begin with
  // "Better", trimmed.
  expect(await comments.editReply('one', 'r', ' ')).toBe(false)
  expect(await comments.editReply('one', 'r', ' Better ')).toBe(true)
  expect(await comments.removeReply('one', 'r')).toBe(true)
  expect(texts()).toEqual(['one 3'])
  expect(
    trial.asked.map(({ method, path, body }) => [method, path.split('/').slice(-4), body]),
  ).toEqual([
    ['PATCH', ['threads', 'one', 'replies', 'r'], '{"text":"Better"}'],
    ['DELETE', ['threads', 'one', 'replies', 'r'], ''],
  ])
  end()
})
