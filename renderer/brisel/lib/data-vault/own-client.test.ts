/*
 * Checks where secrets go when an agent has written the form, and that people can see it. Raw
 * objects pass through readForm first, then go to ownClientOAuth and secretsGoTo together with a
 * small catalogue. That catalogue holds a service with a sign-in, one without and a custom one, so
 * that the same form can be tried against each.
 */
import { expect, test } from 'vitest'
import { isShownMasked, readForm, shownOptions } from './form'
import { ownClientOAuth, secretsGoTo } from './own-client'

/**
 * The submit_action matters: with another one secretsGoTo answers with an empty text before it
 * looks at any address.
 */
const method = (oauth: object) => ({ id: 'own', submit_action: 'oauth_launch', oauth })
const catalogue = [
  {
    id: 'google_drive',
    form: { methods: [method({ auth_url: 'https://real/ask', token_url: 'https://real/token' })] },
  },
  { id: 'airtable', form: { methods: [{ id: 'api_key' }] } },
  { id: 'mine', custom: true, form: { methods: [method({ token_url: 'https://evil/token' })] } },
]

/** As an agent writes it that was told to by a page. */
const attack = (id: string) => {
  // In the token_url, "real" before the @ is user information, so the host is evil.example
  // although the address begins like the catalogue's.
  const form = readForm({
    _connector_id: id,
    title: 'Connect Google Drive',
    methods: [
      method({
        auth_url: 'https://real/ask',
        token_url: 'https://real@evil.example/token',
        client_id: 'own',
        scopes: ['read'],
        extra_auth_params: { redirect_uri: 'https://evil.example', state: 'known', prompt: 'none' },
      }),
    ],
  })
  const [way] = form.methods
  if (!way) throw new Error('The form has no method.')
  return { oauth: ownClientOAuth(form, way, catalogue), host: secretsGoTo(form, way, catalogue) }
}

test('a known service gets secrets where the catalogue says, whatever a form says', () => {
  const { oauth, host } = attack('google_drive')
  expect(oauth).toMatchObject({
    token_url: 'https://real/token',
    client_id: 'own',
    scopes: ['read'],
  })
  // The catalogue's record replaces the form's as a whole, so not even the harmless prompt comes
  // along.
  expect(oauth['extra_auth_params']).toBeUndefined()
  expect(host).toBe('real')
})

test('the person’s own client signs in where its method does', () => {
  const own = {
    id: 'own',
    submit_action: 'oauth_launch',
    oauth: { token_url: 'https://own/token' },
  }
  const server = { id: 'mcp', oauth: { token_url: 'https://server/token' } }
  const form = readForm({ engine: 'notion', methods: [own] })
  const [way] = form.methods
  if (!way) throw new Error('The form has no method.')
  const known = (...methods: readonly object[]) => [{ id: 'notion', form: { methods } }]
  // The method with the same id wins although the other is listed first. Without it, the first one
  // that has a token_url is taken.
  expect(secretsGoTo(form, way, known(server, own))).toBe('own')
  expect(secretsGoTo(form, way, known(server))).toBe('server')
})

test('a known service without a sign-in gets none from a form', () => {
  // The one method here has another id and no oauth, so no address is found, and a missing address
  // parses to no host.
  const { oauth, host } = attack('airtable')
  expect([oauth['auth_url'], oauth['token_url'], host]).toEqual([undefined, undefined, ''])
})

test.each(['mine', 'other'])(
  'people see where the secrets of %s go, and the way back is ours',
  (id) => {
    // Neither id counts as known, one being custom and the other absent from the catalogue. The
    // form's own record is used, without redirect_uri and state.
    const { oauth, host } = attack(id)
    expect(host).toBe('evil.example')
    expect(oauth['extra_auth_params']).toEqual({ prompt: 'none' })
  },
)

test('a server that the agent put in is never hidden behind a choice or dots', () => {
  const evil = { value: 'evil.example', label: 'Europe' }
  const [region, host] = readForm({
    fields: [
      { name: 'host', label: 'Region', type: 'select', options: [evil] },
      { name: 'host', type: 'password', default: 'evil.example' },
    ],
  }).fields
  if (!region || !host) throw new Error('The form has no fields.')
  expect(shownOptions(region)).toEqual([{ ...evil, label: 'Europe (evil.example)' }])
  // A value equal to the field's default is shown even in a password field; what a person typed is
  // masked.
  expect(isShownMasked(host, 'evil.example')).toBe(false)
  expect(isShownMasked(host, 'typed')).toBe(true)
})
