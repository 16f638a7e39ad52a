/** How both voices of a call are drawn: bars to each side of the middle, the low notes inside. */

export const BARS = 21
const BINS = 72
const MOST_HEIGHT = 40
const FLOOR = 0.06
const CATCH_UP = 0.35
const PULSE_MS = 1600

/** The low notes, where voices are, have more bars than the high ones. */
const EDGES = Array.from({ length: BARS + 1 }, (_, bar) =>
  Math.floor(2 + (BINS - 2) * (bar / BARS) ** 1.6),
)

/** @param data loudness by pitch, from 0 to 255 */
export const bandsOf = (data: Uint8Array): readonly number[] =>
  Array.from({ length: BARS }, (_, bar) => {
    const from = EDGES[bar] ?? 0
    const bins = data.subarray(from, Math.max(from + 1, EDGES[bar + 1] ?? 0))
    return bins.reduce((sum, value) => sum + value, 0) / bins.length / 255
  })

export const SILENT: readonly number[] = Array.from({ length: BARS }, () => 0)

/** What is shown follows what is heard, and never jumps. */
export const follow = (shown: readonly number[], heard: readonly number[]): readonly number[] =>
  shown.map((level, bar) => level + ((heard[bar] ?? 0) - level) * CATCH_UP)

export interface Rest {
  readonly isStill: boolean
  readonly isWorking: boolean
}

/** The agent's line lives while it is silent, and a pulse runs outwards while it works. */
function floorAt(bar: number, ms: number, { isStill, isWorking }: Rest): number {
  if (isStill) return FLOOR
  const breath = FLOOR + 0.04 * Math.sin((2.2 * ms) / 1000 - 0.45 * bar)
  if (!isWorking) return breath
  const front = 27 * ((ms % PULSE_MS) / PULSE_MS)
  return breath + 0.42 * Math.exp(-((bar - front) ** 2) / 6)
}

/** @param rest null for the person's voice, which has no life of its own */
export function barHeights(levels: readonly number[], ms: number, rest: Rest | null) {
  return levels.map((level, bar) => {
    const floor = rest ? floorAt(bar, ms, rest) : FLOOR
    const share = Math.min(1, Math.max(floor, level * (1.15 - 0.012 * bar)))
    return Math.max(2, share * MOST_HEIGHT)
  })
}

export interface Layer {
  readonly heights: readonly number[]
  readonly colour: string
  readonly strength: number
  readonly glow: boolean
}

/** @param isBlocky in the pixel style */
export function drawLayer(pen: CanvasRenderingContext2D, layer: Layer, isBlocky: boolean): void {
  const { width, height } = pen.canvas
  const scale = pen.getTransform().a
  const middle = width / scale / 2
  const centre = height / scale / 2
  const step = middle / BARS
  const gap = isBlocky ? 2 : 3
  const thick = Math.max(2, step - gap)
  pen.fillStyle = layer.colour
  pen.shadowColor = layer.colour
  pen.shadowBlur = layer.glow ? 8 : 0
  for (const [bar, tall] of layer.heights.entries()) {
    pen.globalAlpha = layer.strength * (isBlocky ? 1 : 0.55 + 0.45 * (1 - bar / BARS))
    for (const x of [middle + bar * step, middle - (bar + 1) * step]) {
      if (isBlocky) drawBlocks(pen, x + gap / 2, centre, thick, tall)
      else {
        pen.beginPath()
        pen.roundRect(x + gap / 2, centre - tall / 2, thick, tall, Math.min(thick, tall) / 2)
        pen.fill()
      }
    }
  }
}

function drawBlocks(
  pen: CanvasRenderingContext2D,
  x: number,
  centre: number,
  thick: number,
  tall: number,
): void {
  const whole = Math.max(4, Math.round(tall / 4) * 4)
  for (let y = 0; y < whole; y += 4) pen.fillRect(x, centre - whole / 2 + y, thick, 3)
}

/** How loud it is, from 0 to 1. */
export function loudnessOf(meter: AnalyserNode | null): number {
  if (!meter) return 0
  const samples = new Uint8Array(128)
  meter.getByteTimeDomainData(samples)
  const power = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0)
  return Math.min(1, Math.sqrt(power / samples.length) * 4)
}
