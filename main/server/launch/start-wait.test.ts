import { describe, expect, it } from 'vitest'
import { decideStartWait, serverStartRefusal, startFailureMessage } from './start-wait'

describe('a starting server', () => {
  const waiting = { healthy: false, spawnError: null, exited: false, elapsedMs: 0, capMs: 100 }

  it.each([
    [{ healthy: true, exited: true }, { action: 'ready' }],
    [
      { incompatible: true, spawnError: 'x' },
      { action: 'fail', kind: 'incompatible' },
    ],
    [{ exited: true }, { action: 'fail', kind: 'exited' }],
    [{ elapsedMs: 100 }, { action: 'fail', kind: 'timeout' }],
    [{ elapsedMs: 99 }, { action: 'poll' }],
  ])('%j', (seen, step) => {
    expect(decideStartWait({ ...waiting, ...seen })).toEqual(step)
  })

  it('says why it failed, with the server’s own last refusal', () => {
    const output = 'x brisel-server: no\n  brisel-server: first\r\nbrisel-server: second \ntail'
    const refusal = serverStartRefusal(output)
    expect(refusal).toBe('brisel-server: second')
    const exited = { kind: 'exited', exitCode: null, spawnError: null, refusal } as const
    expect(startFailureMessage({ ...exited, elapsedMs: 1234 })).toBe(
      'The backend exited while starting up (no exit code) after 1.2s. brisel-server: second',
    )
    const timeout = { kind: 'timeout', exitCode: 1, spawnError: null, refusal: null } as const
    const text = (elapsedMs: number) => startFailureMessage({ ...timeout, elapsedMs })
    expect(text(9960)).toContain('10.0s')
    expect(text(10_000)).toContain('after 10s')
    expect(text(10_500)).toContain('after 11s')
  })
})
