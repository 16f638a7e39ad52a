import { createFrameReader } from '../../shared/event-frames'

interface Measured {
  readonly name: string
  readonly ratio: number
  readonly atMost: number
}

const EVENTS = 40_000
const PIECE_BYTES = 16_384
const ROUNDS = 15

/** A long turn as the server sends it: mostly small pieces of text, some large results. */
const lines = Array.from({ length: EVENTS }, (_, index) =>
  JSON.stringify(
    index % 50 === 0
      ? {
          type: 'response.in_progress',
          sequence_number: index,
          thought_role: 'thought.scratchpad.result',
          content: 'a line of output\n'.repeat(120),
        }
      : {
          type: 'response.output_text.delta',
          sequence_number: index,
          at_ms: 1_767_000_000_000 + index,
          delta: ` word ${index}`,
        },
  ),
)

function piecesOf(text: string): readonly Uint8Array[] {
  const bytes = new TextEncoder().encode(text)
  const count = Math.ceil(bytes.length / PIECE_BYTES)
  return Array.from({ length: count }, (_, index) =>
    bytes.subarray(index * PIECE_BYTES, (index + 1) * PIECE_BYTES),
  )
}

/** The quickest round says what the work costs: the slower ones were disturbed. */
function quickest(work: () => number): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    if (work() !== EVENTS) throw new Error('Not every event was read')
    return performance.now() - start
  })
  return Math.min(...times)
}

export async function run(): Promise<readonly Measured[]> {
  const pieces = piecesOf(lines.map((line) => `data: ${line}\n\n`).join(''))
  const parsing = quickest(() => {
    let count = 0
    for (const line of lines) if (JSON.parse(line).type) count += 1
    return count
  })
  const reading = quickest(() => {
    const decoder = new TextDecoder()
    const readFrames = createFrameReader()
    let count = 0
    for (const piece of pieces) {
      for (const event of readFrames(decoder.decode(piece, { stream: true }))) {
        if (event['type']) count += 1
      }
    }
    return count
  })
  return [{ name: "reading a turn's stream, to parsing it", ratio: reading / parsing, atMost: 2 }]
}
