/*
 * Works out the path of a shape that brings its own geometry. The guides, which are small
 * formulas, are evaluated for the size that a path counts in, and anew for each path, since that
 * size can differ. The steps then look up their values there, are scaled to pixels and become SVG
 * path commands. The point reached is handed from step to step, because an arc does not name its
 * start.
 */
import { attribute, childrenOf, childOf, numberOf } from '../xml'

/** Names and their values, which a shape works out from its size. */
type Guides = Map<string, number>

/**
 * Angles are counted in 60,000ths of a degree, so a quarter turn is 5,400,000.
 */
const DEGREE = 60_000
const radians = (angle: number): number => (angle / DEGREE / 180) * Math.PI
const degrees = (angle: number): number => (angle / Math.PI) * 180 * DEGREE

const OPERATIONS: Readonly<Record<string, (x: number, y: number, z: number) => number>> = {
  '*/': (x, y, z) => (x * y) / z,
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (x + y) / z,
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: (x) => Math.abs(x),
  // The formula gives x before y, while atan2 wants y first.
  at2: (x, y) => degrees(Math.atan2(y, x)),
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(radians(y)),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: (x, y, z) => Math.hypot(x, y, z),
  pin: (x, y, z) => Math.min(Math.max(x, y), z),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  sin: (x, y) => x * Math.sin(radians(y)),
  sqrt: (x) => Math.sqrt(x),
  tan: (x, y) => x * Math.tan(radians(y)),
  val: (x) => x,
}

/**
 * A text is tried as the name of a guide first, which is how "3cd4" is found, and read as a number
 * otherwise.
 */
const valueOf = (guides: Guides, text: string): number => guides.get(text) ?? Number(text)

function readGuides(geometry: Element, width: number, height: number): Guides {
  const side = Math.min(width, height)
  const guides: Guides = new Map(
    Object.entries({
      w: width,
      h: height,
      r: width,
      b: height,
      l: 0,
      t: 0,
      wd2: width / 2,
      hd2: height / 2,
      hc: width / 2,
      vc: height / 2,
      ss: side,
      ls: Math.max(width, height),
      cd2: 180 * DEGREE,
      cd4: 90 * DEGREE,
      cd8: 45 * DEGREE,
      '3cd4': 270 * DEGREE,
    }),
  )
  // The order matters: a formula sees the guides set before it, so the adjustments come first and
  // the others follow as the file lists them. An unknown operation gives 0.
  for (const list of ['avLst', 'gdLst']) {
    for (const guide of childrenOf(childOf(geometry, list))) {
      const [name = '', ...values] = attribute(guide, 'fmla').trim().split(/\s+/)
      const [x = 0, y = 0, z = 0] = values.map((value) => valueOf(guides, value))
      guides.set(attribute(guide, 'name'), OPERATIONS[name]?.(x, y, z) ?? 0)
    }
  }
  return guides
}

const STEPS: Readonly<Record<string, string>> = {
  moveTo: 'M',
  lnTo: 'L',
  cubicBezTo: 'C',
  quadBezTo: 'Q',
}

type Point = readonly [number, number]

/** An arc goes on from where the path is, for an angle. */
function arcFrom([x, y]: Point, radii: Point, start: number, sweep: number) {
  const [rx, ry] = radii
  const [from, to] = [radians(start), radians(start + sweep)]
  // The centre is never worked out; the way from one angle to the other is added to the start.
  // From 0 10 with radii of 10, a start of 180 degrees and a sweep of 90, the end is 10 0, by way
  // of about 2.93 2.93.
  const end: Point = [
    x + rx * (Math.cos(to) - Math.cos(from)),
    y + ry * (Math.sin(to) - Math.sin(from)),
  ]
  // A whole turn ends where it began, which a path takes for nothing.
  const half: Point = [
    x + rx * (Math.cos((from + to) / 2) - Math.cos(from)),
    y + ry * (Math.sin((from + to) / 2) - Math.sin(from)),
  ]
  const turn = sweep > 0 ? 1 : 0
  // The large-arc flag can stay 0, since each half covers at most 180 degrees for a sweep of up to
  // a whole turn.
  const arc = (point: Point) => `A${rx} ${ry} 0 0 ${turn} ${point[0]} ${point[1]}`
  return { end, text: arc(half) + arc(end) }
}

/** The path of a shape that the file draws by itself, for a width and a height in pixels. */
export function ownOutline(geometry: Element, width: number, height: number): string {
  return childrenOf(childOf(geometry, 'pathLst'))
    .map((path) => {
      const [ownWidth, ownHeight] = [numberOf(path, 'w') || width, numberOf(path, 'h') || height]
      const guides = readGuides(geometry, ownWidth, ownHeight)
      // A path that counts 100 across in a shape 200 pixels wide is scaled by 2. Where both are 0
      // the division gives NaN, and 1 takes its place.
      const [scaleX, scaleY] = [width / ownWidth || 1, height / ownHeight || 1]
      let at: Point = [0, 0]
      const steps = childrenOf(path).map((step) => {
        if (step.localName === 'close') return 'Z'
        if (step.localName === 'arcTo') {
          const [rx = 0, ry = 0, start = 0, sweep = 0] = ['wR', 'hR', 'stAng', 'swAng'].map(
            (name) => valueOf(guides, attribute(step, name)),
          )
          const arc = arcFrom(at, [rx * scaleX, ry * scaleY], start, sweep)
          at = arc.end
          return arc.text
        }
        const points = childrenOf(step, 'pt').map((point): Point => [
          valueOf(guides, attribute(point, 'x')) * scaleX,
          valueOf(guides, attribute(point, 'y')) * scaleY,
        ])
        // A curve ends at its last point, and the ones before it just steer it. A step without
        // points leaves the position as it was.
        at = points.at(-1) ?? at
        return (STEPS[step.localName] ?? 'L') + points.map(([x, y]) => `${x} ${y}`).join(' ')
      })
      return steps.join('')
    })
    .join('')
}
