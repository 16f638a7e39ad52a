import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import type { PagePort } from './page-port'
import { usePageFit } from './use-page-fit'

let say: (message: JsonRecord) => void
const port: PagePort = {
  attach: () => () => {},
  post: () => {},
  listen(hear) {
    say = (message) => act(() => hear(message))
    return () => {}
  },
}

test.each([
  [{ height: 800, content: 2000, locked: true }, 'scale(0.4)'],
  [{ height: 800, content: 2400, locked: true }, undefined],
  [{ height: 800, content: 2000, locked: false }, undefined],
  [{ height: 800, content: 801, locked: true }, undefined],
  [{ height: 800, content: 1e9, locked: true }, undefined],
])('a page of %j is shown with %s', (size, transform) => {
  const { result } = renderHook(() => usePageFit(port, { current: null }))
  say({ type: 'size', ...size })
  expect(result.current?.transform).toBe(transform)
  // The page's answer to its new size changes nothing.
  say({ type: 'size', height: 2000, content: 2000, locked: true })
  expect(result.current?.transform).toBe(transform)
  say({ type: 'document-start' })
  expect(result.current).toBeUndefined()
})
