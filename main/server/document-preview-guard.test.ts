import { beforeEach, expect, test } from 'vitest'
import type { FrameInfo } from '../../shell/types'
import { type DocumentPreviewGuard, guardDocumentPreviewFrames } from './document-preview-guard'

let appear: (frame: FrameInfo) => void
let guard: DocumentPreviewGuard

const frame = (frameId: string, parentId: string | null, name = '', url = ''): FrameInfo => ({
  frameId,
  parentId,
  name,
  url,
})

beforeEach(() => {
  guard = guardDocumentPreviewFrames({
    onFrame(listener) {
      appear = listener
      return () => {}
    },
  })
  appear(frame('artifact', 'page', '', 'about:srcdoc'))
  appear(frame('inner', 'artifact'))
  appear(frame('preview', 'page', 'brisel-document-preview', 'about:srcdoc'))
  appear(frame('below', 'preview'))
})

const page = frame('page', null, '', 'http://app.localhost/')
const artifact = frame('artifact', 'page', '', 'about:srcdoc#part')
const preview = frame('preview', 'page', 'brisel-document-preview')

test.each<[string, FrameInfo, string | null, string, 'allow' | 'deny']>([
  ['the page itself', page, null, 'http://app.localhost/x', 'allow'],
  ['the page, by the preview', page, 'preview', 'http://evil.example/', 'deny'],
  ['the page, by a frame in the preview', page, 'below', 'http://app.localhost/', 'deny'],
  ['the page, by a frame that nobody saw', page, 'stranger', 'http://app.localhost/', 'deny'],
  ['the preview, by the page', preview, 'page', 'about:srcdoc', 'allow'],
  ['the preview, by itself', preview, 'preview', 'about:srcdoc', 'deny'],
  ['the preview, elsewhere', preview, null, 'http://127.0.0.1:26866/', 'deny'],
  ['a frame in the preview', frame('below', 'preview'), null, 'http://a.example/', 'deny'],
  ['an inline document, again', artifact, 'artifact', 'about:srcdoc', 'allow'],
  ['an inline document, to a part', artifact, 'artifact', 'about:srcdoc#top', 'deny'],
  ['an inline document, elsewhere', artifact, 'page', 'http://a.example/', 'deny'],
  ['a frame in an inline document', frame('inner', 'artifact'), null, 'http://a.example/', 'allow'],
  ['a new frame of the page', frame('new', 'page'), 'page', 'http://127.0.0.1:1/', 'allow'],
])('a navigation of %s', (_name, target, initiatorFrameId, url, verdict) => {
  const isMainFrame = target.parentId === null
  expect(guard.navigate({ url, frame: target, isMainFrame, initiatorFrameId })).toBe(verdict)
})

test('no frame gets what opens the local server, whatever it shows', () => {
  expect(guard.mayCarryServerToken({ isMainFrame: true })).toBe(true)
  expect(guard.mayCarryServerToken({ isMainFrame: false })).toBe(false)
})
