/*
 * Tests the dialog, the detail view, disconnecting and the error texts against a host whose calls
 * are replaced by spies. The components run as they are, with their stores, so a test presses
 * buttons by their English labels and then checks both what is shown and what the host was asked.
 * Promises that a test resolves by hand hold a request open, to look at the time in between.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CustomMcpAnswer, CustomMcpTool } from '../../../../shared/ipc-records'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { CustomMcpDetail } from './CustomMcpDetail'
import { CustomMcpDialog } from './CustomMcpDialog'
import { disconnectCustomConnection } from '../../state/connections/disconnect'
import { describeCustomMcpError } from './errors'

/**
 * The prefix and 32 hexadecimal digits; the disconnect test below sets this against 'old-name',
 * for which the host is not asked.
 */
const ID = `cm-${'a'.repeat(32)}`
const button = (name: string) => screen.getByRole('button', { name })
const press = (name: string) => userEvent.click(button(name))

beforeEach(() => {
  // The detail view loads a summary whenever it opens, so each test gets one; the dialog's tests
  // do not need it.
  vi.spyOn(host, 'customMcpSummary').mockResolvedValue({ ok: true, label: 'Notes', serverUrl: 'u' })
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a server is added after its login hosts were confirmed, and Back keeps what was typed', async () => {
  const connect = vi.spyOn(host, 'customMcpConnect')
  const loginHosts = ['login.example']
  connect.mockResolvedValue({ ok: false, code: 'confirm_login_hosts', loginHosts })
  const [onClose, onConnected] = [vi.fn(), vi.fn()]
  render(<CustomMcpDialog open onClose={onClose} onConnected={onConnected} />)
  // The button can still take the focus, so its state shows in aria-disabled. It is off because
  // nothing has been typed.
  expect(button('Connect')).toHaveProperty('ariaDisabled', 'true')
  await userEvent.type(screen.getByLabelText(/^Name/), ' Notes ')
  await userEvent.type(screen.getByLabelText(/^Server URL/), 'https://mcp.example{Enter}')
  await screen.findByText('login.example')
  await press('Back')
  // The field keeps its spaces, although the requests checked below carry the trimmed 'Notes'.
  expect(screen.getByLabelText(/^Name/)).toHaveProperty('value', ' Notes ')
  await press('Connect')
  await screen.findByText('login.example')

  const connection = { id: ID, label: 'Notes', serverUrl: 'https://mcp.example/' }
  // Connected with 0 tools on is a success with its own wording, unlike tools that could not be
  // listed.
  connect.mockResolvedValue({ ok: true, ...connection, toolsOn: 0, toolsUnavailable: false })
  await press('Continue')
  await screen.findByText(/every tool is off/)
  const request = { label: 'Notes', url: 'https://mcp.example' }
  // Enter, Connect after Back, and Continue make three requests. The second carries no confirmed
  // hosts: going back drops the question, and it is asked again.
  expect(connect.mock.calls).toEqual([
    [request],
    [request],
    [{ ...request, confirmedLoginHosts: loginHosts }],
  ])
  expect(onConnected).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(connection))
  await press('Done')
  expect(onClose).toHaveBeenCalledOnce()
})

test('while it connects, only Cancel leads out, and stops it', async () => {
  // Collects the resolvers, so the request stays open until the test answers it.
  const answers: ((answer: CustomMcpAnswer<never>) => void)[] = []
  vi.spyOn(host, 'customMcpConnect').mockImplementation(
    () => new Promise((resolve) => answers.push(resolve)),
  )
  const cancel = vi.spyOn(host, 'oauthCancel').mockResolvedValue(undefined)
  const onClose = vi.fn()
  render(<CustomMcpDialog open onClose={onClose} onConnected={vi.fn()} />)
  await userEvent.type(screen.getByLabelText(/^Name/), 'Notes')
  await userEvent.type(screen.getByLabelText(/^Server URL/), 'https://mcp.example')
  await press('Advanced')
  await userEvent.type(await screen.findByLabelText(/^Client secret/), 's')
  // A secret without a client id is incomplete, even though name and address are filled in. Typing
  // the id completes the form, and Enter sends it.
  expect(button('Connect')).toHaveProperty('ariaDisabled', 'true')
  await userEvent.type(screen.getByLabelText(/^Client ID/), 'me{Enter}')
  expect(button('Connecting…')).toBeTruthy()
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull()
  await press('Cancel')
  // One cancel and no close: neither Escape nor the first Cancel has closed the dialog.
  expect([cancel.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0])
  // The host still answers the cancelled request. Only that answer ends the busy state, after
  // which the same button closes the dialog.
  await act(async () => answers[0]?.({ ok: false, code: 'login_failed', reason: 'cancelled' }))
  expect(screen.getByRole('alert').textContent).toBe("The login didn't finish: cancelled")
  await press('Cancel')
  expect(onClose).toHaveBeenCalledOnce()
})

const tool = (name: string, allowed: boolean): CustomMcpTool => ({
  name,
  description: '',
  readOnly: false,
  allowed,
})
const isOn = (name: string) =>
  screen.getByRole('switch', { name: `Let Vekko use ${name}` }).ariaChecked === 'true'
const flip = (name: string) =>
  userEvent.click(screen.getByRole('switch', { name: `Let Vekko use ${name}` }))

test('a tool switches at once, and back where the server refuses', async () => {
  vi.spyOn(host, 'customMcpTools').mockResolvedValue({
    ok: true,
    tools: [tool('read', true), tool('write', false)],
  })
  const save = vi.spyOn(host, 'customMcpSetTools')
  // The empty list in the answer must not empty the view: after a successful save the switches
  // stay as the person set them.
  save.mockResolvedValue({ ok: true, tools: [] })
  render(<CustomMcpDetail id={ID} onDisconnect={vi.fn()} />)
  await screen.findByText('write')
  await flip('write')
  // The whole set of allowed names is sent, not just the tool that was switched.
  expect(save).toHaveBeenLastCalledWith(ID, ['read', 'write'])
  save.mockRejectedValue(new Error('gone'))
  await flip('read')
  await screen.findByText("Couldn't connect the server: the app did not answer")
  // 'read' went off at once and came back on when the save was rejected. 'write', saved before, is
  // untouched by that.
  expect([isOn('read'), isOn('write')]).toEqual([true, true])
})

test('a list is never older than the last switch', async () => {
  const list = vi.spyOn(host, 'customMcpTools')
  list.mockResolvedValue({ ok: true, tools: [tool('read', true)] })
  const saves: (() => void)[] = []
  const save = vi.spyOn(host, 'customMcpSetTools').mockImplementation(
    () =>
      new Promise((resolve) => {
        saves.push(() => resolve({ ok: true, tools: [] }))
      }),
  )
  const first = render(<CustomMcpDetail id={ID} onDisconnect={vi.fn()} />)
  await screen.findByText('read')
  await flip('read')
  await flip('read')
  // The second flip came while the first was being saved, so it was ignored.
  expect(save).toHaveBeenCalledOnce()

  // Closes the view with its save still open and opens the same server again. The new view may
  // show the summary, but has to wait with the list.
  first.unmount()
  list.mockClear()
  list.mockResolvedValue({ ok: true, tools: [tool('read', false)] })
  render(<CustomMcpDetail id={ID} onDisconnect={vi.fn()} />)
  await screen.findByText('Notes')
  expect(list).not.toHaveBeenCalled()
  // Settling the save lets the second view ask for its list. It also clears the entry kept for
  // this id across views, which would otherwise hold up the list in the next test.
  await act(async () => saves[0]?.())
  await screen.findByText('read')
  expect(isOn('read')).toBe(false)
})

test('a server is logged in to anew, once its login host is confirmed', async () => {
  vi.spyOn(host, 'customMcpTools').mockResolvedValue({ ok: false, code: 'token_rejected' })
  const reconnect = vi.spyOn(host, 'customMcpReconnect')
  const loginHosts = ['login.example']
  reconnect.mockResolvedValueOnce({ ok: false, code: 'confirm_login_hosts', loginHosts })
  render(<CustomMcpDetail id={ID} onDisconnect={vi.fn()} />)
  await screen.findByText(/Reconnect to sign in again/)
  await press('Reconnect')
  await screen.findByText('login.example')
  reconnect.mockResolvedValueOnce({ ok: true })
  await press('Continue')
  await screen.findByText('Reconnected. Your tool choices are kept.')
  // The first try names no hosts. The second sends exactly those that were shown.
  expect(reconnect.mock.calls).toEqual([
    [ID, undefined],
    [ID, loginHosts],
  ])
})

test('a connection of which the app keeps nothing is removed from the server alone', async () => {
  const ask = vi.spyOn(host, 'customMcpDisconnect')
  const removeRecord = vi.fn(async () => {})
  // An id of another form is not brought before the host; only the record is removed.
  await disconnectCustomConnection('old-name', removeRecord)
  expect(ask).not.toHaveBeenCalled()
  // 'unavailable' counts as nothing kept by the app, so the record is removed here too, which
  // makes two removals.
  ask.mockResolvedValueOnce({ ok: false, code: 'unavailable' })
  await disconnectCustomConnection(ID, removeRecord)
  expect(removeRecord).toHaveBeenCalledTimes(2)
  ask.mockResolvedValueOnce({ ok: true, revoked: true })
  await disconnectCustomConnection(ID, removeRecord)
  // From here the app does hold something, or failed to remove it. Success needs no removal of the
  // record, and a refusal throws with its reason or a general message, so the count stays at two.
  ask.mockResolvedValueOnce({ ok: false, code: 'keychain_unavailable', reason: 'Locked' })
  await expect(disconnectCustomConnection(ID, removeRecord)).rejects.toThrow('Locked')
  ask.mockResolvedValueOnce({ ok: false, code: 'server_error' })
  await expect(disconnectCustomConnection(ID, removeRecord)).rejects.toThrow('Could not remove')
  expect(removeRecord).toHaveBeenCalledTimes(2)
})

test('an unknown failure tells what is known of it', () => {
  const t = sharedTranslator('library')
  const tell = (code: string, reason?: string) =>
    describeCustomMcpError(t, { code, ...(reason && { reason }) })
  // Three cases: a known code has its own text, an unlisted code shows its reason, and without a
  // reason the code itself is shown.
  expect(tell('refused_address')).toContain("isn't on the public internet")
  expect(tell('login_server_changed', 'Add it again.')).toMatch(/: Add it again\.$/)
  expect(tell('odd')).toBe("Couldn't connect the server: odd")
})
