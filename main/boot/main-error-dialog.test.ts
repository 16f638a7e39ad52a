/*
 * Installs the real handler with a dialog that stays open until a test closes it, then emits
 * failures on the process by hand. What reached the dialog is collected in one list, which is
 * emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installMainErrorDialog } from './main-error-dialog'

/**
 * The test runner's own listeners are taken off, or they would count the emitted errors as
 * failures of the run. They are put back after each test.
 */
const others = process.listeners('uncaughtException')
const shown: string[] = []
let closeDialog = () => {}

beforeEach(() => {
  process.removeAllListeners('uncaughtException')
  shown.length = 0
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  installMainErrorDialog((_title, content) => {
    shown.push(content)
    return new Promise((resolve) => {
      closeDialog = resolve
    })
  })
})
afterEach(() => {
  process.removeAllListeners('uncaughtException')
  for (const listener of others) process.on('uncaughtException', listener)
  vi.restoreAllMocks()
})

/**
 * An immediate runs after pending promise callbacks, so the dialog queue has moved on by then.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve))
const fail = async (error: unknown, origin = 'uncaughtException') => {
  const emitter: NodeJS.EventEmitter = process
  emitter.emit('uncaughtException', error, origin)
  await settle()
}

test('only a lost network and a lost promise stay silent', async () => {
  await fail(new Error('net::ERR_NETWORK_CHANGED'))
  await fail(new Error('lost'), 'unhandledRejection')
  expect(shown).toEqual([])
  expect(console.warn).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining('uncaught_network_error'),
  )
  expect(console.error).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining('unhandled_rejection'),
  )
})

// Only an Error whose message begins with net::ERR_ is silent, so text before it or a bare string
// is still shown. An object without a prototype cannot become a string, which leads to the fixed
// sentence.
test.each([
  [
    Object.assign(new Error('saw net::ERR_FAILED'), { stack: 'Error: saw\n    at x' }),
    'Error: saw\n    at x',
  ],
  [Object.assign(new TypeError('no stack'), { stack: undefined }), 'TypeError: no stack'],
  ['net::ERR_FAILED', 'net::ERR_FAILED'],
  [null, 'null'],
  [Object.create(null), 'The error cannot be shown.'],
])('%o is shown', async (error, text) => {
  await fail(error)
  expect(shown).toEqual([`Uncaught Exception:\n${text}`])
})

test('dialogs wait for each other, and the same failure is not shown again behind itself', async () => {
  for (const text of ['first', 'first', 'second', 'first']) await fail(text)
  expect(shown).toHaveLength(1)
  // Closing the first dialog lets the second open; the repeats of the first were dropped while it
  // was on show.
  closeDialog()
  await settle()
  expect(shown.map((content) => content.split('\n')[1])).toEqual(['first', 'second'])
})
