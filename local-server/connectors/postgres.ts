import { createHash, createHmac, pbkdf2Sync, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { connect, isIP } from 'node:net'
import type { Socket } from 'node:net'
import { connect as encrypt, TLSSocket } from 'node:tls'
import { isSameSecret } from '../../node/same-secret'

/** As much of PostgreSQL's protocol as it takes to log in: nothing else shows that a login is right. */
export interface Login {
  readonly host: string
  /** Where the host was found, if somebody has looked already. */
  readonly address?: string
  readonly port: number
  readonly database: string
  readonly username: string
  readonly password: string
}

const PROTOCOL = 196_608
const ENCRYPTION_WANTED = Buffer.from([0, 0, 0, 8, 4, 210, 22, 47])
const MOST_BYTES = 64 * 1024

/** Throws what the server says, or the fault of the connection. */
export async function logInToPostgres(login: Login, timeoutMs: number): Promise<void> {
  const plain = connect({ host: login.address ?? login.host, port: login.port })
  const late = () => socket.destroy(new Error(`${login.host} did not answer in time.`))
  let socket: Socket = plain.setTimeout(timeoutMs, late)
  try {
    if (await isEncryptionOffered(plain, login.host)) {
      plain.setTimeout(0)
      socket = encrypted(plain, login.host).setTimeout(timeoutMs, late)
    }
    const start = `user\0${login.username}\0database\0${login.database}\0\0`
    const head = Buffer.alloc(4)
    head.writeInt32BE(PROTOCOL)
    send(socket, '', Buffer.concat([head, Buffer.from(start)]))
    const scram = createScram(login.password)
    for await (const { type, body } of messagesOf(socket)) {
      if (type === 'Z') return
      if (type === 'E') throw new Error(faultIn(body))
      if (type === 'R') answer(socket, body, login, scram)
    }
    throw brokenOff(login.host)
  } finally {
    socket.destroy()
  }
}

const brokenOff = (host: string) => new Error(`${host} broke the connection off.`)

/** Hosted databases let nobody in without it, and some at home know nothing of it. */
async function isEncryptionOffered(socket: Socket, host: string): Promise<boolean> {
  socket.write(ENCRYPTION_WANTED)
  const ended = once(socket, 'close').then(() => {
    throw brokenOff(host)
  })
  const [answer] = await Promise.race([once(socket, 'data'), ended])
  // One letter. What came behind it in the clear could be anybody's.
  return String(answer) === 'S'
}

/** Most have a certificate of their own maker's, which says nothing here. The name leads to the right one of many. */
const encrypted = (socket: Socket, host: string): TLSSocket =>
  encrypt({ socket, host, servername: isIP(host) ? '' : host, rejectUnauthorized: false })

function send(socket: Socket, type: string, body: Buffer | string): void {
  const bytes = Buffer.from(body)
  const length = Buffer.alloc(4)
  length.writeInt32BE(bytes.length + 4)
  socket.write(Buffer.concat([Buffer.from(type), length, bytes]))
}

async function* messagesOf(socket: Socket) {
  let waiting: Buffer = Buffer.alloc(0)
  for await (const chunk of socket) {
    waiting = Buffer.concat([waiting, Buffer.from(chunk)])
    while (waiting.length >= 5 && waiting.length > waiting.readInt32BE(1)) {
      const end = waiting.readInt32BE(1) + 1
      yield { type: String.fromCodePoint(waiting[0] ?? 0), body: waiting.subarray(5, end) }
      waiting = waiting.subarray(end)
    }
    if (waiting.length > MOST_BYTES) throw new Error('What answers there isn’t PostgreSQL.')
  }
}

/** An error comes as fields, each with a letter before it: M is for people. */
const faultIn = (body: Buffer): string =>
  body
    .toString()
    .split('\0')
    .find((field) => field.startsWith('M'))
    ?.slice(1) ?? 'The database refused this login.'

const md5 = (...parts: readonly (string | Buffer)[]) =>
  parts.reduce((hash, part) => hash.update(part), createHash('md5')).digest('hex')

function answer(socket: Socket, body: Buffer, login: Login, scram: Scram): void {
  const text = body.toString('utf8', 4)
  switch (body.readInt32BE(0)) {
    case 0:
      return
    case 3:
      // Readable for who takes it: only to this machine, or to one that proves its name.
      if (!/^(?:127\.|::1$|localhost$)/.test(login.host) && !isProved(socket)) break
      return send(socket, 'p', `${login.password}\0`)
    case 5: {
      const inner = md5(login.password, login.username)
      return send(socket, 'p', `md5${md5(inner, body.subarray(4, 8))}\0`)
    }
    case 10: {
      const length = Buffer.alloc(4)
      length.writeInt32BE(scram.first.length)
      const name = Buffer.from('SCRAM-SHA-256\0')
      return send(socket, 'p', Buffer.concat([name, length, Buffer.from(scram.first)]))
    }
    case 11:
      return send(socket, 'p', scram.prove(text))
    case 12:
      return scram.check(text)
  }
  throw new Error('This database wants a kind of login that is not known here.')
}

const isProved = (socket: Socket) => socket instanceof TLSSocket && socket.authorized

type Scram = ReturnType<typeof createScram>

/** Shows that both sides know the password, without telling it. */
function createScram(password: string) {
  const hmac = (key: Buffer, text: string) => createHmac('sha256', key).update(text).digest()
  const nonce = randomBytes(18).toString('base64')
  const firstBare = `n=,r=${nonce}`
  let expected = ''
  return {
    first: `n,,${firstBare}`,
    prove(challenge: string): string {
      const { r = '', s = '', i = '' } = fieldsOf(challenge)
      if (!r.startsWith(nonce)) throw new Error('The database did not keep to the protocol.')
      const salted = pbkdf2Sync(password, Buffer.from(s, 'base64'), Number(i), 32, 'sha256')
      const key = hmac(salted, 'Client Key')
      const final = `c=biws,r=${r}`
      const signed = [firstBare, challenge, final].join(',')
      const signature = hmac(createHash('sha256').update(key).digest(), signed)
      expected = hmac(hmac(salted, 'Server Key'), signed).toString('base64')
      const proof = Buffer.from(key.map((byte, at) => byte ^ (signature[at] ?? 0)))
      return `${final},p=${proof.toString('base64')}`
    },
    check(text: string): void {
      if (!isSameSecret(fieldsOf(text).v ?? '', expected)) {
        throw new Error('The database does not know this password itself.')
      }
    },
  }
}

const fieldsOf = (text: string): Readonly<Record<string, string | undefined>> =>
  Object.fromEntries(text.split(',').map((field) => [field[0], field.slice(2)]))
