/** The pictures of the orbit mark: a box of 24 by 24 units around (12, 12). */

export type OrbitState = 'idle' | 'thinking' | 'done'

const RING = 8.5
const CYCLE_MS = 4800
const ACCENT = 'var(--orbit-accent)'
const FADED = 'var(--orbit-faded)'
const ROUND = 'stroke-linecap="round" stroke-linejoin="round" fill="none"'

/** Positions and angles. */
const at = (value: number) => value.toFixed(2)
/** Widths and scales. */
const by = (value: number) => value.toFixed(3)

/** Rises from 0 to 1 and falls back, eased at both ends, while `phase` goes from 0 to 1. */
function pulse(phase: number): number {
  const q = phase < 0.5 ? 2 * phase : 2 * (1 - phase)
  return q < 0.5 ? 2 * q * q : 1 - (-2 * q + 2) ** 2 / 2
}

const SCATTERED = [
  { path: 'M-3.5,6 L0,-6', spin: 720, dx: -2, dy: -1 },
  { path: 'M0,-6 L3.5,6', spin: -540, dx: 2, dy: 1 },
  { path: 'M-2.5,5 L2.5,5', spin: 900, dx: 0, dy: 2 },
] as const

/** Three strokes that fly apart and come back. `turn` is the share of the whole cycle. */
function scatter(p: number, turn: number): string {
  const strokes = SCATTERED.map(({ path, spin, dx, dy }) => {
    const place = `translate(${at(12 + dx * p)} ${at(12 + dy * p)})`
    const pose = `rotate(${at(turn * spin)}) scale(${by(0.5 + 0.7 * p)})`
    return `<path d="${path}" transform="${place} ${pose}" stroke="${ACCENT}" stroke-width="${by(0.15 + 0.35 * p)}" ${ROUND}/>`
  })
  return `<g opacity="${by(p)}">${strokes.join('')}</g>`
}

/** A solid that turns with the dot and grows out of the centre. */
function solid(p: number, angle: number, edges: string): string {
  const scale = by((1.8 + 3.2 * p) / 9)
  return `<g transform="rotate(${at(angle)} 12 12)"><g opacity="${by(p)}" transform="translate(12 12) scale(${scale}) translate(-12 -12)">${edges}</g></g>`
}

function pyramid(p: number, angle: number): string {
  const inner = 'M5,20 L12,15.96 M19,20 L12,15.96 M12,7.88 L12,15.96'
  return solid(
    p,
    angle,
    `<path d="${inner}" stroke="${ACCENT}" stroke-opacity=".55" stroke-width="${by(0.18 + 0.4 * p)}" ${ROUND}/>` +
      `<path d="M5,20 L12,7.88 L19,20 Z" stroke="${ACCENT}" stroke-width="${by(0.25 + 0.55 * p)}" ${ROUND}/>`,
  )
}

function cube(p: number, angle: number): string {
  const hidden = 'M3.5,8 L12,13 L20.5,8 M12,13 L12,22'
  const seen =
    'M3.5,8 L12,3 L20.5,8 L12,13 Z M3.5,8 L3.5,17 M20.5,8 L20.5,17 M12,13 L12,22 M3.5,17 L12,22 L20.5,17'
  return solid(
    p,
    angle,
    `<path d="${hidden}" stroke="${FADED}" stroke-opacity=".45" stroke-width=".8" stroke-dasharray="1.5 1.5" fill="none"/>` +
      `<path d="${seen}" stroke="${ACCENT}" stroke-width="${by(0.25 + 0.55 * p)}" ${ROUND}/>`,
  )
}

const ring = (p: number) =>
  `<circle cx="12" cy="12" r="${by(1.4 + p)}" fill="none" stroke="${ACCENT}" stroke-width="${by(0.15 + 0.35 * p)}"/>`

function thinking(elapsedMs: number, periodMs: number): string {
  const angle = ((elapsedMs / periodMs) * 360) % 360
  const turn = (elapsedMs / CYCLE_MS) % 1
  const shape = Math.floor(turn * 4)
  const p = pulse((turn * 4) % 1)
  const radians = (angle * Math.PI) / 180
  const [x, y] = [12 + RING * Math.cos(radians), 12 + RING * Math.sin(radians)]
  const dot = `<circle cx="${at(x)}" cy="${at(y)}" r="1.4" fill="${ACCENT}"/>`
  const figures = [scatter(p, turn), pyramid(p, angle), ring(p), cube(p, angle)]
  return dot + (figures[shape] ?? '')
}

const DONE =
  `<path d="M5 20 L12 7.88 L19 20 L9 20" stroke="${ACCENT}" stroke-width="1.4" ${ROUND}/>` +
  `<circle cx="12" cy="12" r="${RING}" fill="none" stroke="${ACCENT}" stroke-opacity=".35" stroke-width="1"/>`

/** One frame of a state. What is none of the three is the faint ring alone. */
export function drawOrbit(state: string, elapsedMs: number, periodMs: number): string {
  const faint = `<circle cx="12" cy="12" r="${RING}" fill="none" stroke="${FADED}" stroke-opacity=".18" stroke-width=".6"/>`
  if (state === 'thinking') return faint + thinking(elapsedMs, periodMs)
  return state === 'done' ? faint + DONE : faint
}
