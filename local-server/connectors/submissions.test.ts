import { expect, test } from 'vitest'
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
