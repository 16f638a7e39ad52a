/** A microphone for journeys: somebody says something, and is silent for a while, again and again. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '../../../shell/browser/find-browser.mjs'

const RATE = 16_000
const SPEAKS_S = 0.4
const PAUSE_S = 1

function sound(): Buffer {
  const samples = Int16Array.from({ length: RATE * (SPEAKS_S + PAUSE_S) }, (_, at) =>
    at < RATE * SPEAKS_S ? 12_000 * Math.sin((2 * Math.PI * 220 * at) / RATE) : 0,
  )
  const data = Buffer.from(samples.buffer)
  const head = Buffer.alloc(44)
  head.write('RIFF', 0)
  head.writeUInt32LE(36 + data.length, 4)
  head.write('WAVEfmt ', 8)
  head.writeUInt32LE(16, 16)
  // Plain samples on one channel, each of two bytes.
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(RATE, 24)
  head.writeUInt32LE(RATE * 2, 28)
  head.writeUInt16LE(2, 32)
  head.writeUInt16LE(16, 34)
  head.write('data', 36)
  head.writeUInt32LE(data.length, 40)
  return Buffer.concat([head, data])
}

/** @returns a browser that hears it, for `BRISEL_BROWSER` */
export function browserWithMicrophone(folder: string): string {
  const file = join(folder, 'speech.wav')
  writeFileSync(file, sound())
  const program = join(folder, 'browser-with-microphone')
  const flags = `--use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${file}`
  writeFileSync(program, `#!/bin/sh\nexec '${findBrowser()}' ${flags} "$@"\n`, { mode: 0o755 })
  return program
}
