import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { SearchResult } from '../../api/search'
import { ConfirmModal, type ConfirmModalProps } from './ConfirmModal'
import { NoticesMenu } from './NoticesMenu'
import { SearchPalette } from './SearchPalette'
import { notify } from '../../state/store/toasts'
import { Toasts } from './toasts'

afterEach(cleanup)

describe('a confirmation', () => {
  const open = async (props: Partial<ConfirmModalProps> = {}) => {
    const onConfirm = vi.fn()
    const onClose = vi.fn()
    render(<ConfirmModal open title="Delete?" onConfirm={onConfirm} onClose={onClose} {...props} />)
    // The key that opened it must not answer it.
    await act(() => new Promise((resolve) => setTimeout(resolve, 5)))
    return { onConfirm, onClose }
  }

  test('takes one Enter from anywhere, and none that is held', async () => {
    const { onConfirm } = await open()
    fireEvent.keyDown(document.body, { key: 'Enter', repeat: true })
    expect(onConfirm).not.toHaveBeenCalled()
    fireEvent.keyDown(document.body, { key: 'Enter' })
    expect(onConfirm).toHaveBeenCalledTimes(1)
    fireEvent.keyDown(screen.getByRole('button', { name: 'Cancel' }), { key: 'Enter' })
    expect(onConfirm).toHaveBeenCalledTimes(1)
  })

  test('stays until its work is done', async () => {
    const { onConfirm, onClose } = await open({ busy: true, busyLabel: 'Deleting…' })
    await userEvent.keyboard('{Escape}{Enter}')
    expect([onConfirm, onClose].map((called) => called.mock.calls.length)).toEqual([0, 0])
    expect(screen.getByRole('button', { name: /Deleting…/ })).toHaveProperty('disabled', true)
  })
})

test('a search lists names at once, and a slow answer to older words never replaces the newer', async () => {
  const answers = new Map<string, (results: readonly SearchResult[]) => void>()
  const onSearch = (query: string) =>
    query === 'abc'
      ? Promise.reject(new Error('Busy'))
      : new Promise<{ readonly results: readonly SearchResult[] }>((resolve) =>
          answers.set(query, (results) => resolve({ results })),
        )
  const onSelect = vi.fn()
  const findNamed = (query: string) => [{ type: 'task', id: '0', title: `Named ${query}` }]
  const props = { open: true, onClose: vi.fn(), findNamed, onSearch, onSelect, recents: [] }
  render(<SearchPalette {...props} />)
  const field = screen.getByRole('combobox')
  await userEvent.type(field, 'a')
  // What the page knows itself waits for nobody.
  expect(screen.getByText('Named a')).toBeDefined()
  await vi.waitFor(() => expect(answers.has('a')).toBe(true))
  await userEvent.type(field, 'b')
  await vi.waitFor(() => expect(answers.has('ab')).toBe(true))
  await act(async () => answers.get('ab')?.([{ type: 'task', id: '2', title: 'Newer' }]))
  await act(async () => answers.get('a')?.([{ type: 'task', id: '1', title: 'Older' }]))
  expect(screen.queryByText('Older')).toBeNull()
  expect(screen.queryByText('Named ab')).toBeNull()
  // A search that fails takes nothing away that was found.
  await userEvent.type(field, 'c')
  await screen.findByText('Busy')
  await userEvent.click(screen.getByText('Newer'))
  expect(onSelect).toHaveBeenCalledWith(expect.objectContaining({ id: '2' }))
})

test('the bell counts, lists on demand, and is not there without notices', async () => {
  const props = { showList: vi.fn(), openNotice: vi.fn(), markAllRead: vi.fn() }
  const { rerender } = render(<NoticesMenu available={false} {...props} />)
  expect(screen.queryByRole('button')).toBeNull()
  const notice = { id: 'n', kind: 'scheduled_run.failed', subject: 'Digest' }
  rerender(<NoticesMenu available unreadCount={100} notices={[notice]} {...props} />)
  const bell = screen.getByRole('button', { name: 'Notifications, 100 unread' })
  expect(bell.dataset['count']).toBe('99+')
  await userEvent.click(bell)
  await vi.waitFor(() => expect(props.showList).toHaveBeenCalled())
  await userEvent.click(screen.getByText(/Scheduled task “Digest” didn’t finish/))
  expect(props.openNotice).toHaveBeenCalledWith(notice)
})

test('a toast stays until it is dismissed, when it is told to', async () => {
  // Told before there is a place for it.
  notify({ title: 'Lost', type: 'danger', timeout: 0 })
  render(<Toasts />)
  await userEvent.click(await screen.findByLabelText('Dismiss'))
  await vi.waitFor(() => expect(screen.queryByText('Lost')).toBeNull())
})
