import { randomBytes } from 'node:crypto'
import { serviceName, storeScope } from '../../keychain/keychain-service'
import { secrets } from '../../keychain/secrets'

/**
 * What an added MCP server needs to live on is kept in the system's keychain and nowhere else: its
 * settings, what its tools may do, and its secrets. Keychains take short texts only, so each value lies
 * there in pieces, and reads whole or not at all.
 */
export type McpPart = 'settings' | 'tools' | 'secret' | 'refresh' | 'access'

export class CustomMcpKeychainError extends Error {
  override readonly name = 'CustomMcpKeychainError'
}

/** In letters that every keychain takes for one byte each, a third more. */
const PIECE_BYTES = 1800
const COUNT_PATTERN = /^([0-9a-f]{16}):([1-9]\d{0,3})$/
const BASE64_PATTERN = /^[A-Za-z0-9+/]*={0,2}$/

const service = () => serviceName('brisel-custom-mcp')
const connectionPrefix = (storeRoot: string, id: string) => `${storeScope(storeRoot)}|${id}|`
const pieceAccount = (account: string, generation: string, index: number) =>
  `${account}#${generation}#${index}`

async function tried<T>(what: string, call: Promise<T>): Promise<T> {
  try {
    return await call
  } catch (cause) {
    throw new CustomMcpKeychainError(`the keychain could not ${what}`, { cause })
  }
}

const read = (account: string) => tried('be read', secrets.get(service(), account))
const write = (account: string, value: string) =>
  tried('be written', secrets.set(service(), account, value))

/** Throws where no keychain answers. Nothing else can keep these secrets. */
export async function checkKeychain(): Promise<void> {
  await tried('be read', secrets.list(service()))
}

interface Pieces {
  readonly generation: string
  readonly accounts: readonly string[]
}

/** The pieces that a part's own entry names, or null where it names none. */
async function piecesOf(account: string): Promise<Pieces | null> {
  const [, generation, count] = COUNT_PATTERN.exec((await read(account)) ?? '') ?? []
  if (generation === undefined) return null
  const accounts = Array.from({ length: Number(count) }, (_, index) =>
    pieceAccount(account, generation, index),
  )
  return { generation, accounts }
}

/** The old value reads until the last step, and the new one from then on. */
export async function writePart(
  storeRoot: string,
  id: string,
  part: McpPart,
  value: string,
): Promise<void> {
  const account = connectionPrefix(storeRoot, id) + part
  const previous = await piecesOf(account)
  const generation = randomBytes(8).toString('hex')
  const bytes = Buffer.from(value)
  const count = Math.max(1, Math.ceil(bytes.length / PIECE_BYTES))
  for (let index = 0; index < count; index += 1) {
    const piece = bytes.subarray(index * PIECE_BYTES, (index + 1) * PIECE_BYTES)
    await write(pieceAccount(account, generation, index), piece.toString('base64'))
  }
  await write(account, `${generation}:${count}`)
  for (const old of previous?.accounts ?? []) {
    await tried('delete an old entry', secrets.remove(service(), old))
  }
}

/** Null for a part that is absent or torn: never a shortened value. */
export async function readPart(
  storeRoot: string,
  id: string,
  part: McpPart,
): Promise<string | null> {
  const pieces = await piecesOf(connectionPrefix(storeRoot, id) + part)
  if (!pieces) return null
  const found: Buffer[] = []
  for (const account of pieces.accounts) {
    const piece = await read(account)
    if (piece === null || !BASE64_PATTERN.test(piece)) return null
    found.push(Buffer.from(piece, 'base64'))
  }
  return Buffer.concat(found).toString()
}

/** The part is gone with the first entry that goes. */
export async function deletePart(storeRoot: string, id: string, part: McpPart): Promise<void> {
  const account = connectionPrefix(storeRoot, id) + part
  const pieces = await piecesOf(account)
  if (!pieces) return
  for (const each of [account, ...pieces.accounts]) {
    await tried('delete an entry', secrets.remove(service(), each))
  }
}

/** Throws at the first entry that stays, so nobody is told of a removal that did not happen. */
export async function deleteConnection(storeRoot: string, id: string): Promise<void> {
  const accounts = (await accountsOf(connectionPrefix(storeRoot, id))).toSorted(
    // Pieces first: what a stopped removal leaves reads as nothing.
    (a, b) => Number(b.includes('#')) - Number(a.includes('#')),
  )
  for (const account of accounts) {
    if (!(await tried('delete an entry', secrets.remove(service(), account)))) {
      throw new CustomMcpKeychainError('the keychain did not delete an entry')
    }
  }
}

export async function listConnectionIds(storeRoot: string): Promise<readonly string[]> {
  const prefix = `${storeScope(storeRoot)}|`
  const ids = (await accountsOf(prefix)).map(
    (account) => account.slice(prefix.length).split('|')[0] ?? '',
  )
  return [...new Set(ids)].filter((id) => id !== '')
}

async function accountsOf(prefix: string): Promise<readonly string[]> {
  const entries = await tried('be listed', secrets.list(service()))
  return entries.map(({ account }) => account).filter((account) => account.startsWith(prefix))
}
