import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createWindowIcon } from './window-icon'

const words = (...values: readonly number[]) => Buffer.from(Uint32Array.from(values).buffer)
const ROOT = 7
const MINE = 41

/** A display with a window of ours beside another one, and a browser that likes its own icon better. */
async function openDisplay() {
  const atoms: string[] = ['']
  const properties = new Map([
    [`${ROOT} _NET_CLIENT_LIST`, [40, MINE]],
    ['40 _NET_WM_PID', [1]],
    [`${MINE} _NET_WM_PID`, [2]],
  ])
  let change = (_window: number, _name: string, _values: number[]) => {}
  const server = createServer((socket) => {
    let isGreeted = false
    let isWatched = false
    let held = Buffer.of()
    change = (window, name, values) => {
      properties.set(`${window} ${name}`, values)
      if (isWatched)
        socket.write(Buffer.concat([words(28, window, atoms.indexOf(name)), words(0, 0, 0, 0, 0)]))
    }
    const answer = ([opcode = 0, ...data]: readonly number[], text: string) => {
      const [window = 0, property = 0] = data
      if (opcode === 16) {
        atoms.push(text)
        socket.write(words(1, 0, atoms.length - 1, 0, 0, 0, 0, 0))
      } else if (opcode === 20) {
        const values = properties.get(`${window} ${atoms[property]}`) ?? []
        socket.write(words(1, values.length, 0, 0, values.length, 0, 0, 0, ...values))
      } else if (opcode === 18) change(window, atoms[property] ?? '', data.slice(5))
      else isWatched = true
    }
    socket.on('data', (chunk) => {
      held = Buffer.concat([held, chunk])
      if (!isGreeted && held.length >= 12) {
        isGreeted = true
        held = Buffer.of()
        // A maker's name of three letters, one picture format, and the first screen.
        const about = words(0, 0, 0, 0, 3, 1 << 8, 0, 0, 0, 0, 0, ROOT)
        socket.write(Buffer.concat([words(1, (about.length / 4) << 16), about]))
      }
      while (held.length >= 4 && held.length >= held.readUInt16LE(2) * 4) {
        const request = held.subarray(0, held.readUInt16LE(2) * 4)
        held = held.subarray(request.length)
        const numbers = Array.from({ length: request.length / 4 }, (_, at) =>
          request.readUInt32LE(at * 4),
        )
        const text = request.subarray(8, 8 + (numbers[1] ?? 0)).toString()
        answer([request.readUInt16LE(0) & 0xff, ...numbers.slice(1)], text)
      }
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  vi.stubEnv('DISPLAY', `127.0.0.1:${port - 6000}.0`)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    server.close()
  })
  return {
    icon: (window: number) => properties.get(`${window} _NET_WM_ICON`),
    change: (...args: Parameters<typeof change>) => change(...args),
  }
}

test.runIf(process.platform === 'linux')(
  'an icon stays on the app’s own windows whatever the browser does, until it is taken back',
  async () => {
    const display = await openDisplay()
    const show = createWindowIcon(2)
    await show([1, 1, 5], false)
    await expect.poll(() => display.icon(MINE)).toEqual([1, 1, 5])
    display.change(MINE, '_NET_WM_ICON', [1, 1, 9])
    await expect.poll(() => display.icon(MINE)).toEqual([1, 1, 5])
    await show([1, 1, 9], true)
    expect([display.icon(MINE), display.icon(40)]).toEqual([[1, 1, 9], undefined])
  },
)
