/*
 * Tests how tokens and access modes reach the local server, with a fake keychain, a fake server
 * and fake timers in place of the real ones. Each test builds its own surroundings, changes their
 * state between steps and then checks the bodies sent by PUT and what the keychain holds. The
 * count of mode changes and the waiting retries live in the modules under test, so they outlast a
 * single test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../shared/json'
import { forgetAccessMode, setConnectionAccessMode } from './access-modes'
import { handOverAfterConnect, syncAppHeldMcpConnections } from './mcp-app-held'
import type { ServerRequest } from './server-requests'

const STORE = '/data/ann'
const TOKEN = { access_token: 'fresh', expires_at: '2030-01-01T00:00:00.000Z' }

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Builds a world in which one connection, Work of hubspot, can be handed over. The given fields
 * are added to those that the server reports for it.
 */
function surroundings(fields: JsonRecord = {}) {
  const keychain = new Map<string, string>()
  const sent: JsonRecord[] = []
  const state = {
    generation: 'first',
    isKeychainLocked: false,
    listStatus: 200,
    patch: () => Response.json({}),
    /** Something that happens while a token is being renewed. */
    meanwhile: async () => {},
  }
  const reach = () => {
    if (state.isKeychainLocked) throw new Error('locked')
  }
  const key = (store: string, engine: string, name: string) => `${store} ${engine} ${name}`
  const world = {
    servedStore: () => STORE,
    generation: () => state.generation,
    // A loop that already exists spares the lookup of the sign-in method, so the token comes
    // straight from refreshNow.
    hasLoop: () => true,
    startLoop: vi.fn(),
    refreshNow: vi.fn(async () => {
      await state.meanwhile()
      return TOKEN
    }),
    modes: {
      get: async (...name: [string, string, string]) => {
        reach()
        return keychain.get(key(...name)) ?? null
      },
      set: async (store: string, engine: string, name: string, mode: string) => {
        reach()
        keychain.set(key(store, engine, name), mode)
      },
      remove: async (...name: [string, string, string]) => void keychain.delete(key(...name)),
      isMigrated: async (store: string) => {
        reach()
        return keychain.has(store)
      },
      // The migration marker shares the map with the modes, under the bare store path, which can't
      // collide with the longer keys of modes.
      markMigrated: async (store: string) => void keychain.set(store, '1'),
    },
    ask: async (path: string, { method = 'GET', body }: ServerRequest = {}) => {
      if (method === 'PATCH') return state.patch()
      if (method === 'PUT') {
        sent.push(body as JsonRecord)
        return Response.json({})
      }
      if (path.endsWith('/Work')) {
        return Response.json({ method: 'mcp', fields: { account_email: 'a@b', ...fields } })
      }
      // The custom server is listed to show that it is passed over: a count of one sent body means
      // that only hubspot got any.
      const list = [
        { engine: 'hubspot', name: 'Work' },
        { engine: 'custom_mcp', name: 'cm-1' },
      ]
      return Response.json(list, { status: state.listStatus })
    },
  }
  return { keychain, sent, state, world, mode: `${STORE} hubspot Work` }
}

test('the server’s own word on access counts once, until the keychain has one', async () => {
  const { keychain, sent, world, mode } = surroundings({ _access_mode: 'write' })
  await syncAppHeldMcpConnections(world)
  expect(sent).toEqual([{ ...TOKEN, access_mode: 'write' }])
  expect([keychain.get(mode), keychain.get(STORE)]).toEqual(['write', '1'])
  // Another connection of that name begins anew, whatever the file says by then.
  await forgetAccessMode('hubspot', 'Work', world)
  await syncAppHeldMcpConnections(world)
  // The marker is set by now, so the file's "write" is ignored and the mode falls to "read".
  expect(sent[1]).toMatchObject({ access_mode: 'read' })
})

test('a keychain that cannot say gives nobody more rights', async () => {
  const { sent, world, state, keychain } = surroundings({ _access_mode: 'write' })
  state.isKeychainLocked = true
  await syncAppHeldMcpConnections(world)
  // The unreadable marker counts as migrated and the unreadable mode is left out, so the token
  // travels alone.
  expect(sent).toEqual([TOKEN])
  state.isKeychainLocked = false
  await vi.advanceTimersByTimeAsync(5000)
  // The token has arrived already, and is not renewed for the mode's sake.
  expect(sent).toEqual([TOKEN, { access_mode: 'read' }])
  expect(world.refreshNow).toHaveBeenCalledOnce()
  // Only a marker that was read as false leads to marking, and here it couldn't be read at all.
  expect(keychain.has(STORE)).toBe(false)
})

test('a list that fails is asked for again, until the server starts anew', async () => {
  const { sent, world, state } = surroundings()
  state.listStatus = 500
  await syncAppHeldMcpConnections(world)
  await vi.advanceTimersByTimeAsync(5000)
  state.listStatus = 200
  // The first retry at 5 seconds failed too, so the next is due 15 seconds after it: nothing at
  // 14, one body at 15.
  await vi.advanceTimersByTimeAsync(14_000)
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent).toHaveLength(1)

  state.listStatus = 500
  await syncAppHeldMcpConnections(world)
  state.listStatus = 200
  state.generation = 'second'
  // Ten minutes exceed even the longest delay, so a retry that ignored the new generation would
  // show up here.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(sent).toHaveLength(1)
})

test('a hand-over sends no mode that the person has changed since', async () => {
  const { sent, world, state, mode, keychain } = surroundings()
  // The change lands while the token is being renewed, after the hand-over has read its mode as
  // "read" but before it sends.
  state.meanwhile = async () => {
    await setConnectionAccessMode('hubspot', 'Work', 'none', world)
  }
  await syncAppHeldMcpConnections(world)
  expect(sent).toEqual([TOKEN])
  expect(keychain.get(mode)).toBe('none')
  await handOverAfterConnect('hubspot', 'Work', 'new', TOKEN.expires_at, world)
  // A new hand-over counts changes from its own beginning, so it may send the stored "none" again.
  expect(sent[1]).toEqual({ ...TOKEN, access_token: 'new', access_mode: 'none' })
})

test('a change that the server refuses is taken back', async () => {
  const { keychain, state, world, mode } = surroundings()
  const change = (engine = 'hubspot') => setConnectionAccessMode(engine, 'Work', 'write', world)
  state.patch = () => Response.json({ detail: 'Not yours' }, { status: 403 })
  expect(await change()).toEqual({ ok: false, status: 403, reason: 'Not yours' })
  // There was no mode before the change, so taking it back means removing the entry, not writing a
  // default.
  expect(keychain.has(mode)).toBe(false)
  keychain.set(mode, 'none')
  // No response at all, in contrast to the 403 above: the result has no status, and the earlier
  // "none" is restored.
  state.patch = () => {
    throw new Error('gone')
  }
  expect(await change()).toEqual({ ok: false, reason: 'Could not change tool access.' })
  expect(keychain.get(mode)).toBe('none')
  state.patch = () => Response.json({})
  expect(await change()).toEqual({ ok: true, access_mode: 'write' })
  expect(await change('custom_mcp')).toMatchObject({ ok: false })
})
