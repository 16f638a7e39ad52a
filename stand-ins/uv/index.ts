import { runUv } from './uv'

const stopping = new AbortController()
process.once('SIGTERM', () => stopping.abort())
process.once('SIGINT', () => stopping.abort())

runUv(process.argv.slice(2), {
  env: process.env,
  signal: stopping.signal,
  out: (line) => console.log(line),
  note: (line) => console.error(line),
}).then(
  (code) => {
    process.exitCode = code
  },
  (error: unknown) => {
    console.error(`error: ${String(error)}`)
    process.exitCode = 1
  },
)
