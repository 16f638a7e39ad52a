import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('a page that is open here gets what was entered in it on another screen', async () => {
  const { openPageMemory, readPageMemoriesAgain } = await import('./page-memory')
  const id = '049a8ea56563ab5e86372eb891d46dbb'
  server.answerJson({ content: [['list', '["milk"]']] })
  const memory = await openPageMemory({
    id,
    stableId: id,
    projectId: 'general',
    path: 'index.html',
  })
  const frame = document.body.appendChild(document.createElement('iframe'))
  const heard: unknown[] = []
  const page = frame.contentWindow
  if (!page) throw new Error('The frame has no page.')
  page.postMessage = (message: unknown) => void heard.push(message)
  const end = memory?.follow(frame, false)
  const data = { source: 'vekko-preview', type: 'kept', changes: [] }
  window.dispatchEvent(new MessageEvent('message', { source: page, data }))

  await readPageMemoriesAgain()
  expect(heard).toEqual([])
  server.answerJson({ content: [['list', '["milk","eggs"]']] })
  await readPageMemoriesAgain()
  expect(heard).toMatchObject([{ type: 'kept', changes: [['list', '["milk","eggs"]']] }])
  end?.()
})
