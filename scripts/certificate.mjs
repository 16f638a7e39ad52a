// A certificate for 127.0.0.1 that a trial makes for itself, and that nothing outside of it trusts.
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto'

const YEAR_MS = 365 * 86_400_000

/** @param {number} tag @param {Buffer[]} parts */
function field(tag, ...parts) {
  const content = Buffer.concat(parts)
  const { length } = content
  const bytes = length < 256 ? [length] : [length >> 8, length & 0xff]
  const size = length < 128 ? bytes : [0x80 + bytes.length, ...bytes]
  return Buffer.concat([Buffer.from([tag, ...size]), content])
}
/** @param {Buffer[]} parts */
const list = (...parts) => field(0x30, ...parts)
/** @param {string} hex */
const raw = (hex) => Buffer.from(hex, 'hex')

/** @param {Date} date */
const time = (date) =>
  field(0x17, Buffer.from(`${date.toISOString().replace(/\D/g, '').slice(2, 14)}Z`))

const COMMON_NAME = raw('0603550403')
const OTHER_NAMES = raw('0603551d11')
const ECDSA_WITH_SHA256 = list(raw('06082a8648ce3d040302'))
const VERSION_3 = field(0xa0, raw('020102'))

/** @returns {{ key: string, cert: string }} */
export function makeCertificate() {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })
  const name = list(field(0x31, list(COMMON_NAME, field(0x0c, Buffer.from('Brisel trial')))))
  const now = Date.now()
  const address = list(OTHER_NAMES, field(0x04, list(field(0x87, Buffer.from([127, 0, 0, 1])))))
  const facts = list(
    VERSION_3,
    // Positive, whatever its first bit.
    field(0x02, Buffer.from([1]), randomBytes(15)),
    ECDSA_WITH_SHA256,
    name,
    list(time(new Date(now - 86_400_000)), time(new Date(now + YEAR_MS))),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    field(0xa3, list(address)),
  )
  const signature = field(0x03, Buffer.from([0]), sign('sha256', facts, privateKey))
  const lines = list(facts, ECDSA_WITH_SHA256, signature)
    .toString('base64')
    .match(/.{1,64}/g)
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${lines?.join('\n')}\n-----END CERTIFICATE-----\n`,
  }
}
