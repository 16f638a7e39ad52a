import { expect, test } from 'vitest'
import { docRequestMessage, type DocView } from '../../lib/artifacts/doc-request'
import { rememberDocView, returnDocContext, takeDocContext } from '../../state/store/doc-views'
import { sizeForKey, sizeFromDrag } from '../../components/common/panel-size'
import { DOC_RANGE, docSplitColumns } from './share'

test('the document grows to the left, and leaves its task room', () => {
  expect(docSplitColumns(0.333)).toMatch(/ 33\.3%\)$/)
  const keys = ['ArrowLeft', 'ArrowRight', 'Home', 'End', 'a']
  expect(keys.map((key) => sizeForKey(0.78, DOC_RANGE, 'left', key))).toEqual([
    0.78,
    0.76,
    0.32,
    0.78,
    null,
  ])
  expect([100, 400, 790].map((px) => sizeFromDrag(px, 800, DOC_RANGE))).toEqual([0.32, 0.5, 0.78])
})

const selection = { blockIds: ['b1'], quote: 'the price' }
const view: DocView = {
  artifactId: 'd',
  projectId: 'p',
  title: 'Notes',
  tab: 't',
  tabTitle: 'Notes',
  rev: 3,
  mode: 'edit',
  selection,
}

test('what is selected goes with one message, until something is selected anew', () => {
  rememberDocView('task', view)
  expect(takeDocContext('task')).toMatchObject({ artifactId: 'd', selection })
  rememberDocView('task', { ...view, rev: 4, selection: { ...selection } })
  expect(takeDocContext('task')?.selection).toBeUndefined()
  rememberDocView('task', { ...view, selection: undefined })
  rememberDocView('task', view)
  const unsent = takeDocContext('task')
  expect(unsent).toMatchObject({ selection })
  returnDocContext('task', unsent)
  rememberDocView('task', { ...view, rev: 5 })
  expect(takeDocContext('task')).toMatchObject({ selection })
  returnDocContext('task', takeDocContext('task'))
  expect(takeDocContext('task')?.selection).toBeUndefined()
  expect(takeDocContext('other')).toBeNull()
})

test('a request from within the document shows a short quote, and sends the whole', () => {
  const quote = 'word '.repeat(60)
  const request = {
    blockIds: ['b1'],
    quote,
    request: 'Shorten it',
    tabId: 't2',
    mode: 'edit',
  } as const
  const { text, docContext } = docRequestMessage(view, request)
  expect(text).toMatch(/^> (word ){43}word…\n\nShorten it$/)
  expect(docContext).toMatchObject({ tab: 't2', request: 'Shorten it', selection: { quote } })
  expect(docRequestMessage(view, { ...request, mode: 'write' }).text).toBe('Shorten it')
  rememberDocView('task', view)
  expect(takeDocContext('task', docContext)).toMatchObject({ title: 'Notes', tab: 't2' })
  expect(takeDocContext('task', { ...docContext, artifactId: 'e' })?.['title']).toBeUndefined()
})
