/*
 * Checks how the phone app reads a callback address, renews its stored session, signs out and
 * signs in. The shell is a fake whose storage is one mutable object, so a test can read afterwards
 * what was kept. Fetch is stubbed where a renewal is tried, and the stub is removed after each
 * test.
 */
import Keycloak from 'keycloak-js'
import { afterEach, expect, test, vi } from 'vitest'
import { createMobileSession, createMobileShellAdapter, parseCallbackUrl } from './mobile-shell'

const CALLBACK = 'org.example.brisel://auth/callback'

afterEach(() => void vi.unstubAllGlobals())

/** The phone app, with a session from its last start. */
function openShell(session = JSON.stringify({ token: 't', refreshToken: 'r', idToken: 'i' })) {
  const kept = { session }
  return {
    kept,
    authenticate: vi.fn(async () => ({ url: CALLBACK })),
    loadSession: async () => kept,
    saveSession: async (record: { readonly session: string }) => void Object.assign(kept, record),
    clearSession: async () => void Object.assign(kept, { session: '' }),
  }
}

// In the second row the fragment's state=2 beats the query's state=1, and the unlisted name is
// dropped. A state without a code or an error tells nothing.
test.each([
  [`${CALLBACK}?code=1#state=2`, 'code=1&state=2'],
  [`${CALLBACK}?state=1&error=no&other=x#state=2`, 'state=2&error=no'],
  [`${CALLBACK}?state=1`, undefined],
  ['nowhere', undefined],
])('%s tells %s', (address, outcome) => {
  expect(parseCallbackUrl(address)?.toString()).toBe(outcome)
})

// The renewed session keeps the old id token because the answer brings none. The 503 answer
// carries tokens too, yet its status keeps them from being used.
test.each([
  ['renewed', 200, 'restored', '{"token":"new","refreshToken":"next","idToken":"i"}'],
  ['refused', 401, 'none', ''],
  ['out of reach', 503, 'unavailable', '{"token":"t","refreshToken":"r","idToken":"i"}'],
])('a session that is %s', async (_name, status, kind, kept) => {
  const shell = openShell()
  vi.stubGlobal('fetch', async () =>
    Response.json({ access_token: 'new', refresh_token: 'next' }, { status }),
  )
  const session = createMobileSession(shell, 'https://a.example/token', 'brisel-mobile')
  expect(await session.restore()).toMatchObject({ kind })
  expect(shell.kept.session).toBe(kept)
})

test('a save that comes after the sign-out brings nothing back', async () => {
  const shell = openShell()
  const session = createMobileSession(shell, '', '')
  // The save is queued behind the clearing and has to find the sign-out already marked.
  await Promise.all([session.signOut(), session.save({ token: 't', refreshToken: 'r' })])
  expect(shell.kept.session).toBe('')
})

test('who cancels a sign-in stays where they were', async () => {
  const plugin = openShell()
  const client = new Keycloak({ url: 'https://a.example', realm: 'r', clientId: 'c' })
  const loginUrl = vi.spyOn(client, 'createLoginUrl').mockResolvedValue('https://a.example/auth')
  const adapter = createMobileShellAdapter(client, {
    plugin,
    callbackScheme: 'org.example.brisel',
    session: createMobileSession(plugin, '', ''),
    logoutUrl: '',
    beforeLogout: async () => undefined,
  })
  // Only the first login is rejected. The second comes back at the bare callback address, which
  // has no state and therefore counts as unfinished.
  plugin.authenticate.mockRejectedValueOnce(Object.assign(new Error('x'), { code: 'CANCELLED' }))
  await expect(adapter.login()).resolves.toBeUndefined()
  await expect(adapter.login()).rejects.toThrow('Sign-in did not finish. Please try again.')
  expect(loginUrl).toHaveBeenCalledWith({ redirectUri: CALLBACK })
})
