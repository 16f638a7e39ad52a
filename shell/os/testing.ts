import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import type { IconPixels } from './window-icon'

/** No process has this number, so no window has it either. */
const ROOT = 0x7fff_ffff

const words = (...values: readonly number[]) => Buffer.from(Uint32Array.from(values).buffer)

/** A display without a screen. */
export interface TestDisplay {
  /** As programs find it in DISPLAY. */
  readonly name: string
  readonly icon: (window: number) => IconPixels | undefined
  /** Gives a window another icon, as a program other than the one at hand does. */
  readonly setIcon: (window: number, icon: IconPixels) => void
  readonly end: () => void
}

/** Each of these processes has one window there, with the number of the process. */
export async function startDisplay(processes: () => readonly number[]): Promise<TestDisplay> {
  const atoms: string[] = ['']
  const icons = new Map<number, IconPixels>()
  let tellChange = (_window: number) => {}
  const setIcon = (window: number, icon: IconPixels) => {
    icons.set(window, icon)
    tellChange(window)
  }
  const read = (window: number, property: string | undefined): IconPixels => {
    if (property === '_NET_CLIENT_LIST') return processes()
    return property === '_NET_WM_PID' ? [window] : (icons.get(window) ?? [])
  }
  const server = createServer((socket) => {
    let isGreeted = false
    let held = Buffer.of()
    const answer = (
      [opcode = 0, window = 0, property = 0, ...data]: readonly number[],
      text: string,
    ) => {
      if (opcode === 16) {
        atoms.push(text)
        socket.write(words(1, 0, atoms.length - 1, 0, 0, 0, 0, 0))
      } else if (opcode === 20) {
        const values = read(window, atoms[property])
        socket.write(words(1, values.length, 0, 0, values.length, 0, 0, 0, ...values))
      } else if (opcode === 18) setIcon(window, data.slice(3))
      else {
        tellChange = (changed) => {
          const icon = atoms.indexOf('_NET_WM_ICON')
          socket.write(Buffer.concat([words(28, changed, icon), words(0, 0, 0, 0, 0)]))
        }
      }
    }
    socket.on('error', () => socket.destroy())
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
  return {
    name: `127.0.0.1:${port - 6000}.0`,
    icon: (window) => icons.get(window),
    setIcon,
    end: () => server.close(),
  }
}
