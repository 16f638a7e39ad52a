/*
 * Follows a connect form from the agent's text to the request and its outcome: parsing, patching,
 * reading, replying, then the variants for an organisation's database and for a connector that the
 * agent built. The cases call the functions directly with plain records, without a server or a
 * screen. Several compare whole sentences, so a change to the English texts can fail them just as
 * a change in logic can.
 */
import { expect, test } from 'vitest'
import { toDatasourceConnections } from '../organization-connections'
import { customConnectSuccessText, describeCustomConnectError } from './custom-connect'
import { buildDatavaultSaveBody, datasourceState } from './datasource'
import { initialValueOf, isMaskedField, methodInUse, readForm, VEKKO_VAULT_KEEP } from './form'
import { toCloudConnectorSpec, toCustomConnectSpec } from './organization-forms'
import {
  extractLastDataVaultForm,
  parseDataVaultFormSpec,
  patchesIn,
  withoutPatches,
} from './parse-form'
import { patchForm } from './patch-form'
import { providerLabel } from './provider'
import { buildFormReply, connectFormContextText } from './reply'

// The agent's JSON may come in a fence, with curly or single quotes, comments and trailing commas.
// The `//` inside the address must survive while the real comment is removed.
test.each([
  ['```json\n{"a": 1}\n```', { a: 1 }],
  [
    '{“a”: ‘b’, // why\n "c": \'d\', /* x */ "url": "http://e", }',
    { a: 'b', c: 'd', url: 'http://e' },
  ],
  ['{"a": [1, 2,],}', { a: [1, 2] }],
])('an agent’s %j is read', (text, spec) => {
  expect(parseDataVaultFormSpec(text)).toEqual({ spec, error: null })
})

// A failed parse gives a null spec and a reason, and does not throw. For broken JSON only the
// mention of JSON is fixed, as the rest of the wording may come from the engine.
test.each([
  [' ', 'empty spec'],
  ['[1]', 'Spec must be a JSON object (got array)'],
  ['{"a": ', expect.stringMatching(/JSON/)],
])('%j is no form', (text, error) => {
  expect(parseDataVaultFormSpec(text)).toEqual({ spec: null, error })
})

test('the last form of a message counts, and patches are none', () => {
  const fence = (name: string, id: string) => `\`\`\`${name}\n{"form_id": "${id}"}\n\`\`\``
  // The ids are the positions: 0 and 1 are forms, 2 is a patch. So the last form is 1, although a
  // patch follows it.
  const text = ['data-vault-form', 'data-vault-form', 'data-vault-form-patch']
    .map((name, index) => fence(name, String(index)))
    .join('\n')
  expect(extractLastDataVaultForm(text)?.spec).toEqual({ form_id: '1' })
  expect(patchesIn(text)).toEqual([{ form_id: '2' }])
  expect(extractLastDataVaultForm('nothing')).toBeNull()
})

test('people read the words around a patch, and none of them is taken back', () => {
  const text = '\n```data-vault-form-patch\n{"a": 1}\n```\nIt is `connected`.\n```ts\nx\n```'
  // Every beginning of the text is tried, as if it arrived one character at a time.
  const shown = Array.from(text, (_, end) => withoutPatches(text.slice(0, end + 1)))
  // Each version must begin with the one before. An opening fence therefore has to be held back
  // until it is clear that it starts no patch.
  expect(shown.every((now, at) => now.startsWith(shown[at - 1] ?? ''))).toBe(true)
  // The patch goes together with the line breaks around it, while an ordinary code block stays
  // whole.
  expect(withoutPatches(`${text} `)).toBe('It is `connected`.\n```ts\nx\n``` ')
})

test('a patch changes what it names, in place', () => {
  const spec = {
    form_id: 'f',
    title: 'T',
    form_error: 'e',
    fields: [{ name: 'host', label: 'Host', error: 'x' }, { name: 'port' }],
    methods: [{ id: 'key', fields: [{ name: 'token' }] }],
  }
  // Fields are addressed by name and methods by id. Null removes an entry or a key, a record is
  // merged in or added at the end, and the bare 3 under `odd` is ignored.
  const patch = {
    form_id: 'f',
    form_error: null,
    fields: { port: null, host: { error: null }, region: { type: 'select' }, odd: 3 },
    methods: {
      key: { fields: { token: { help: 'h' } } },
      own: { label: 'Own', fields: { a: {} } },
    },
  }
  expect(patchForm(spec, patch)).toEqual({
    form_id: 'f',
    title: 'T',
    fields: [
      { name: 'host', label: 'Host' },
      { name: 'region', type: 'select' },
    ],
    methods: [
      { id: 'key', fields: [{ name: 'token', help: 'h' }] },
      { id: 'own', label: 'Own', fields: [{ name: 'a' }] },
    ],
  })
  // A list names nothing that could be changed.
  expect(patchForm(spec, { form_id: 'f', methods: [], fields: [] })).toEqual(spec)
  // Another `form_id` means another form, so nothing of the old one is carried over.
  expect(patchForm(spec, { form_id: 'g' })).toEqual({ form_id: 'g' })
})

test('what people see of a form', () => {
  const form = readForm({
    fields: [
      { name: 'key', secret: true, value: 5 },
      { name: 'note', secret: true, type: 'textarea', default: 'd' },
      { name: 'on', type: 'boolean' },
      { name: 'kept', type: 'boolean', value: VEKKO_VAULT_KEEP },
      { label: 'nameless' },
    ],
    methods: 'none',
  })
  // Five fields go in and four come out, as one without a name is dropped. A secret textarea is
  // not masked, unlike a secret field with no type.
  expect(form.fields.map(isMaskedField)).toEqual([true, false, false, false])
  // The number 5 is read as text, a boolean with no value starts as false, and the keep marker
  // passes through a boolean field unchanged instead of turning into true.
  expect(form.fields.map(initialValueOf)).toEqual(['5', 'd', false, VEKKO_VAULT_KEEP])
  // Builds a form whose methods have ids and no fields, which is what makes `mcp` a matter of
  // consent alone.
  const ways = (...ids: readonly string[]) => readForm({ methods: ids.map((id) => ({ id })) })
  expect(methodInUse(ways('key'), null)?.id).toBe('key')
  // Being the only method is not enough for `mcp`: a one-click way is not entered without a
  // choice.
  expect(methodInUse(ways('mcp'), null)).toBeUndefined()
  expect(methodInUse(ways('mcp', 'key'), 'key')?.id).toBe('key')
  // Even when chosen, a method that needs only consent is in use just while the form is probing,
  // as the next line shows.
  expect(methodInUse(ways('mcp', 'key'), 'mcp')).toBeUndefined()
  expect(methodInUse({ ...ways('mcp', 'key'), _is_probing: true }, 'mcp')?.id).toBe('mcp')
})

// The row with `constructor` guards the lookup of known names: every plain object inherits a
// property of that name, which must not be taken for a label.
test.each([
  [{ label: 'Till' }, 'Till'],
  [{ title: 'connect Zoho' }, 'Zoho'],
  [{ engine: 'github' }, 'GitHub'],
  [{ _connector_id: 'zoho_books' }, 'Zoho Books'],
  [{ engine: 'constructor' }, 'Constructor'],
  [{}, 'the provider'],
])('a form with %j is for %s', (spec, name) => {
  expect(providerLabel(readForm(spec))).toBe(name)
})

test('the agent learns which fields were filled, and never with what', () => {
  const form = readForm({ form_id: 'f' })
  const submit = { id: 'submit', kind: 'primary' }
  expect(buildFormReply(form, submit, {}).text).toBe('Submitted form `f`.')
  // Only field names go into the reply. The lists are left out altogether when nothing is given,
  // as in the case above.
  expect(buildFormReply(form, submit, { filled: ['host'], skipped: ['port'] }).text).toBe(
    'Submitted form `f`. · fields filled: host · fields skipped: port',
  )
})

test('what the agent may know of a form that is being filled in', () => {
  const fields = { host: 'till.example', password: '__REDACTED__' }
  const snapshot = { formId: 'f', title: 'Till', method: null, methodLabel: '', fields }
  // The first line is cut off before comparing, so its wording is free to change. The redaction
  // marker must come out as a note that the field is filled.
  expect(connectFormContextText(snapshot).split('\n').slice(1)).toEqual([
    'Connector: Till',
    'Selected method: (none yet)',
    'Filled fields: host: till.example; password: (filled, redacted)',
  ])
  expect(connectFormContextText(null)).toBe('')
})

test('a database form for an organisation asks for the password again', () => {
  const fields = [{ name: 'host' }, { name: 'port' }, { name: 'tls_verify', type: 'boolean' }]
  const password = { name: 'password', type: 'password' }
  const spec = {
    methods: [
      { id: 'password', cloud: { available: true, fields: [...fields, password] } },
      { id: 'oauth', oauth: {} },
      { id: 'local' },
    ],
  }
  const ids = (form: object) => readForm({ ...form }).methods.map(({ id }) => id)
  // `local` has neither a cloud part nor a sign-in, so an organisation is not offered it.
  expect(ids(toCloudConnectorSpec(spec))).toEqual(['password', 'oauth'])
  const row = { id: 'd', name: 'Orders', host_masked: '10.*', port: 5432, tls_mode: 'system' }
  // The default turns an empty list into null, which is the value for "nothing is being edited".
  const [editing = null] = toDatasourceConnections([row])
  const form = toCloudConnectorSpec(spec, editing)
  expect(ids(form)).toEqual(['password'])
  // In the order host, port, TLS check, password: the masked host is not filled in, the port
  // becomes text, the mode `system` ticks the check, and the password starts empty.
  expect(readForm(form).methods[0]?.fields.map(initialValueOf)).toEqual(['', '5432', true, ''])
})

test('what is sent for a database', () => {
  const form = readForm({ _connector_id: 'postgres' })
  const values = { host: ' h ', port: '5432', password: ' p ', tls_verify: true }
  // The blanks around the host and name go, but those of the password stay. With no `tls_mode`
  // given, the ticked check becomes the mode `system`.
  expect(buildDatavaultSaveBody(form, 'password', values, ' Orders ')).toEqual({
    connector_id: 'postgres',
    method: 'password',
    name: 'Orders',
    input_mode: 'structured',
    host: 'h',
    port: 5432,
    database: '',
    username: '',
    password: ' p ',
    tls: { mode: 'system', ca_pem: null },
  })
  // Starts from values that pass, so each case below fails only through what it changes.
  const save = (more: object, name = 'n') =>
    buildDatavaultSaveBody(form, null, { ...values, ...more }, name)
  expect(() => save({}, ' ')).toThrow('name')
  expect(() => save({ tls_mode: 'odd' })).toThrow('Choose how')
  expect(() => save({ tls_mode: 'custom_ca' })).toThrow('Paste the CA')
  // "ü" takes two bytes in UTF-8: 32,768 of them make exactly 65,536 bytes, which is still
  // allowed, and one more is too much.
  expect(save({ tls_mode: 'custom_ca', ca_pem: 'ü'.repeat(32_768) })).toHaveProperty('tls')
  expect(() => save({ tls_mode: 'custom_ca', ca_pem: 'ü'.repeat(32_769) })).toThrow('64 KiB')
})

// An unknown status counts as pending. The patterns for TLS failures also fix the order of the
// sentences: the refusal first, then how to turn checks on, then SCRAM where it applies.
test.each([
  [{ status: 'verified' }, 'verified', ''],
  [{ status: 'odd' }, 'pending', ''],
  [
    { status: 'failed', validation_code: 'authentication_failed' },
    'failed',
    /refused the username/,
  ],
  [
    {
      status: 'failed',
      validation_code: 'tls_failed',
      tls_mode: 'prefer',
      connector_id: 'postgres',
    },
    'failed',
    /kind of login .* public authority.* SCRAM/,
  ],
  [
    {
      status: 'failed',
      validationCode: 'tls_failed',
      tls_mode: 'encrypted',
      connector_id: 'mysql',
    },
    'failed',
    /encrypted connection.*"Certificate"/,
  ],
])('a database that answers %j is %s', (answer, kind, hint) => {
  const state = datasourceState(answer)
  expect(state.kind).toBe(kind)
  expect(state.hint).toMatch(hint)
})

test('a connector that the agent built says what it proves', () => {
  const fields = [
    { name: 'key', secret: true, required: false },
    { name: 'shop', required: false },
  ]
  const form = readForm(
    toCustomConnectSpec(
      { engine: 'till', methods: [{ id: 'own', fields }] },
      { label: 'Till', check: {}, summary: { type: 'header', names: ['X-Key'] } },
    ),
  )
  expect(form.form_warning).toMatch(/Sent as the X-Key header\.$/)
  // Two fields went in and three come out, as the form gains one. Of these only the middle one
  // stays optional.
  expect(form.fields.map(({ required }) => required)).toEqual([true, false, true])
  expect(form.methods).toEqual([])
  // The optional key was skipped, so the text must not claim stored credentials. With the key
  // filled, the next case gets the other text.
  expect(customConnectSuccessText(form, { shop: '1' }, ['key'])).toMatch('With no key')
  expect(customConnectSuccessText(form, { key: 'k' }, [])).toMatch('credentials are stored')
  const detail = { provider_status: 401, excerpt: 'Bad key' }
  const told = { code: 'authentication_failed', body: { detail } }
  expect(describeCustomConnectError(told)).toBe(
    'The provider refused these credentials. The provider answered 401. It said: Bad key',
  )
  // The same answer under this code must leave out what the provider said.
  expect(describeCustomConnectError({ ...told, code: 'public_check_failed' })).not.toMatch(
    'Bad key',
  )
})
