import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { ApiError } from '../../api/core'
import type { CodeTerminal } from '../../api/coding/records/review'
import type { OpenPanel } from '../places/open-panels'
import { useTerminals } from './use-terminals'

const terminalOf = (id: string): CodeTerminal => ({
  id,
  label: id,
  created_at: '',
  status: 'running',
})

test('each start of a program shows what it writes now, and its tab is there again later', async () => {
  vi.spyOn(codingApi, 'terminals').mockResolvedValue([terminalOf('shell'), terminalOf('tests')])
  const open = (first: OpenPanel) =>
    renderHook((opened: OpenPanel) => useTerminals('one', opened), { initialProps: first })
  const panel = open({ name: 'terminal' })
  await vi.waitFor(() => expect(panel.result.current.active?.id).toBe('shell'))

  const run = () => act(async () => panel.rerender({ name: 'terminal', at: 'tests' }))
  await run()
  const { active, restarts } = panel.result.current
  expect(active?.id).toBe('tests')
  await run()
  expect(panel.result.current.restarts).toBeGreaterThan(restarts)
  panel.unmount()

  const again = open({ name: 'terminal' })
  await vi.waitFor(() => expect(again.result.current.active?.id).toBe('tests'))
})

test('terminals of a server that was restarted have ended: they can be closed, and begun anew', async () => {
  const gone = new ApiError('This terminal is not there any more.', { status: 404 })
  vi.spyOn(codingApi, 'terminals').mockResolvedValue([terminalOf('old'), terminalOf('older')])
  vi.spyOn(codingApi, 'startTerminal').mockRejectedValue(gone)
  vi.spyOn(codingApi, 'deleteTerminal').mockRejectedValue(gone)
  vi.spyOn(codingApi, 'stopTerminal').mockRejectedValue(gone)
  vi.spyOn(codingApi, 'createTerminal').mockResolvedValue(terminalOf('new'))
  const { result } = renderHook(() => useTerminals('two', null))
  await vi.waitFor(() => expect(result.current.active?.id).toBe('old'))
  await act(() => result.current.stop('old'))
  expect(result.current).toMatchObject({ active: { status: 'exited' }, error: '' })
  await act(() => result.current.restart('old'))
  await act(() => result.current.close('older'))
  expect(result.current).toMatchObject({
    terminals: [{ id: 'new' }],
    active: { id: 'new' },
    error: '',
  })
})
