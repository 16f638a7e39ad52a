import { createServer, type AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import type { Connections } from './connections'
import { openSubmissions } from './submissions'

const submissions = openSubmissions({} as Connections)
const begin = (host: string) =>
  submissions.begin({
    formId: 'fm',
    engine: 'mysql',
    label: 'Shop',
    method: 'password',
    name: '',
    values: { host, port: '1' },
  })

test.each(['127.0.0.1', '0.0.0.0', '::ffff:127.0.0.1', '::', '2130706433', '127.1', 'localhost'])(
  'nothing goes to %s, which is this computer, before the person agrees',
  async (host) => {
    expect(await begin(host)).toMatchObject({ approval: { this_computer: true } })
  },
)

test.each(['100.64.0.1', '::ffff:10.0.0.1', '64:ff9b::a00:1', 'fe80::1'])(
  'nor to %s in the private network',
  async (host) => {
    expect(await begin(host)).toMatchObject({ approval: { this_computer: false } })
  },
)

test('a database whose login nobody tries is saved, and not called connected', async () => {
  const port = await new Promise<string>((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      resolve(String((server.address() as AddressInfo).port))
    })
    onTestFinished(() => void server.close())
  })
  const saving = openSubmissions({
    save: async () => ({ name: 'shop', user_label: 'Shop' }),
  } as unknown as Connections)
  const submission = {
    formId: 'fm',
    engine: 'mysql',
    label: 'MySQL',
    method: 'password',
    name: '',
    values: { host: '127.0.0.1', port, username: 'nobody', password: 'wrong' },
  }
  const { approval } = await saving.begin(submission)
  expect(await saving.goOn('approval', String(approval?.id))).toMatchObject({
    status: 'success',
    said: 'MySQL is saved. Only the address was checked, not the login.',
    patch: {
      title: 'MySQL saved',
      subtitle: expect.stringContaining('Only the address was checked, not the login.'),
    },
  })
})
