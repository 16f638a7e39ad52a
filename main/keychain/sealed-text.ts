import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import { folderPath } from '../../shell/application'

/**
 * For machines without a keychain: keeps a secret from lying on the disk as plain text. The key can
 * be derived by whoever reads this, so it is the file's mode that protects it from other people.
 * `seed` tells the files of one purpose from those of another.
 */
const ALGORITHM = 'aes-256-cbc'
const VECTOR_BYTES = 16

const keyOf = (seed: string) =>
  createHash('sha256')
    .update(`${seed}:${folderPath('userData')}`)
    .digest()

export function sealText(text: string, seed: string): Buffer {
  const vector = randomBytes(VECTOR_BYTES)
  const cipher = createCipheriv(ALGORITHM, keyOf(seed), vector)
  return Buffer.concat([vector, cipher.update(text, 'utf8'), cipher.final()])
}

/** Throws for anything that was not sealed here for this purpose. */
export function openSealedText(data: Buffer, seed: string): string {
  const vector = data.subarray(0, VECTOR_BYTES)
  const decipher = createDecipheriv(ALGORITHM, keyOf(seed), vector)
  const text = Buffer.concat([decipher.update(data.subarray(VECTOR_BYTES)), decipher.final()])
  return text.toString('utf8')
}
