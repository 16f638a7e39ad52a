/*
 * Weighs reading a turn's event stream from byte pieces against running JSON.parse over the same
 * lines. The lines are built once, joined into one framed text and cut up by piecesOf; run then
 * times both ways on them and returns the quotient beside its limit, which it does not enforce
 * itself. A pass that counts fewer or more than EVENTS events throws, so a broken reader cannot
 * pass for a fast one.
 */
import { createFrameReader } from '../../shared/event-frames'

interface Measured {
  readonly name: string
  readonly ratio: number
  readonly atMost: number
}

const EVENTS = 40_000
const PIECE_BYTES = 16_384
const ROUNDS = 25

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
  // Cuts fall wherever 16,384 bytes end, often inside a frame, so the reader must carry the rest
  // over. The last piece may be shorter.
  return Array.from({ length: count }, (_, index) =>
    bytes.subarray(index * PIECE_BYTES, (index + 1) * PIECE_BYTES),
  )
}

function timeOf(work: () => number): number {
  const start = performance.now()
  if (work() !== EVENTS) throw new Error('Not every event was read')
  return performance.now() - start
}

/**
 * The quickest rounds say what the work costs: the slower ones were disturbed. Both take turns, so
 * that a busy minute of the machine meets both.
 */
function ratioOf(work: () => number, floor: () => number): number {
  // The floor is timed first, so index 0 is the floor and index 1 the work.
  const rounds = Array.from({ length: ROUNDS }, () => [timeOf(floor), timeOf(work)] as const)
  const quickest = (which: 0 | 1) => Math.min(...rounds.map((round) => round[which]))
  return quickest(1) / quickest(0)
}

export async function run(): Promise<readonly Measured[]> {
  const pieces = piecesOf(lines.map((line) => `data: ${line}\n\n`).join(''))
  const parse = () => {
    let count = 0
    for (const line of lines) if (JSON.parse(line).type) count += 1
    return count
  }
  const read = () => {
    // Decoder and reader are new in each round, since what they hold back from one piece belongs
    // to that pass alone.
    const decoder = new TextDecoder()
    const readFrames = createFrameReader()
    let count = 0
    for (const piece of pieces) {
      for (const event of readFrames(decoder.decode(piece, { stream: true }))) {
        if (event['type']) count += 1
      }
    }
    return count
  }
  return [
    { name: "reading a turn's stream, to parsing it", ratio: ratioOf(read, parse), atMost: 2 },
  ]
}
