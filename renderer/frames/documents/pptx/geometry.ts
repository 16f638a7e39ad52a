/** Outlines of ready-made shapes, as paths for a width and a height. Others are drawn as boxes. */
type Adjust = (name: string, usual: number) => number
/**
 * The path starts from 0 0 at the top left. Settings asked of adjust are counted in 100,000ths, so
 * 50,000 is a half.
 */
type Outline = (width: number, height: number, adjust: Adjust) => string

type Point = readonly [number, number]
const polygon = (points: readonly Point[]): string =>
  `M${points.map(([x, y]) => `${x} ${y}`).join('L')}Z`

/** Points as parts of the width and the height. */
const scaled =
  (...points: readonly Point[]): Outline =>
  (width, height) =>
    polygon(points.map(([x, y]) => [x * width, y * height]))

/**
 * Two half turns, to the right edge and back, because an arc that ends where it starts draws
 * nothing.
 */
const ellipse: Outline = (width, height) => {
  const arc = `A${width / 2} ${height / 2} 0 1 1`
  return `M0 ${height / 2}${arc} ${width} ${height / 2}${arc} 0 ${height / 2}Z`
}

function roundRect(width: number, height: number, radius: number): string {
  // Corners may not take more than half of a side, or they would overlap: at 100 by 40, a radius
  // of 30 is cut to 20.
  const r = Math.min(radius, width / 2, height / 2)
  const corner = `a${r} ${r} 0 0 1`
  return `M${r} 0H${width - r}${corner} ${r} ${r}V${height - r}${corner} ${-r} ${r}H${r}${corner} ${-r} ${-r}V${r}${corner} ${r} ${-r}Z`
}

/**
 * Corners lie at even angles on the ellipse that fills the box, the first one at the top unless
 * turn says otherwise. With an inner reach other than 1 the points double and the odd ones are
 * pulled towards the middle, which makes a star: 5 corners with 0.4 give 10 points.
 */
const regular = (corners: number, turn = -Math.PI / 2, inner = 1): Outline => {
  const count = inner === 1 ? corners : corners * 2
  return (width, height) =>
    polygon(
      Array.from({ length: count }, (_, index) => {
        const angle = turn + (index * 2 * Math.PI) / count
        const reach = index % 2 === 1 ? inner : 1
        return [
          (width / 2) * (1 + Math.cos(angle) * reach),
          (height / 2) * (1 + Math.sin(angle) * reach),
        ]
      }),
    )
}

/** An arrow to the right, which the others are turned from. */
const arrow =
  (turn: (point: Point, width: number, height: number) => Point, isUpright = false): Outline =>
  (width, height, adjust) => {
    // Upright arrows are worked out lying down, with the height as their length. Their turn then
    // swaps x and y.
    const [long, across] = isUpright ? [height, width] : [width, height]
    // At 200 by 100 with the usual settings, the shaft begins 100 * 0.5 / 2 = 25 from the edge.
    // The head is 100 * 0.5 = 50 long and so begins at 150; it can take up no more than the whole
    // length.
    const shaft = (across * (1 - adjust('adj1', 50_000) / 100_000)) / 2
    const head = long - Math.min(long, (Math.min(width, height) * adjust('adj2', 50_000)) / 100_000)
    const points: readonly Point[] = [
      [0, shaft],
      [head, shaft],
      [head, 0],
      [long, across / 2],
      [head, across],
      [head, across - shaft],
      [0, across - shaft],
    ]
    return polygon(points.map((point) => turn(point, width, height)))
  }

const slanted =
  (isTapered: boolean): Outline =>
  (width, height, adjust) => {
    // Counted on the shorter side, so the slant does not grow with a long shape: 200 by 100 gives
    // 25 at the usual setting.
    const shift = (Math.min(width, height) * adjust('adj', 25_000)) / 100_000
    return polygon([
      [shift, 0],
      [isTapered ? width - shift : width, 0],
      [isTapered ? width : width - shift, height],
      [0, height],
    ])
  }

const pointed =
  (isNotched: boolean): Outline =>
  (width, height, adjust) => {
    // The slope to the point begins here: at 200 by 100 with 50,000 this is 200 - 50 = 150. A
    // notch at the back is cut just as deep, 50.
    const tip = width - (Math.min(width, height) * adjust('adj', 50_000)) / 100_000
    const back: readonly Point[] = isNotched ? [[width - tip, height / 2]] : []
    return polygon([[0, 0], [tip, 0], [width, height / 2], [tip, height], [0, height], ...back])
  }

const bubble: Outline = (width, height, adjust) => {
  // The tip is set from the middle of the box, and may lie outside it. The usual values put it at
  // about 0.29 of the width and 1.125 of the height, below the bottom edge.
  const x = width * (0.5 + adjust('adj1', -20_833) / 100_000)
  const y = height * (0.5 + adjust('adj2', 62_500) / 100_000)
  // The tail grows from the edge on the side of the tip, the bottom for a tip below the middle and
  // otherwise the top. Its base stays between 0.2 and 0.4 of the width.
  const foot: Point = [width * 0.2, y > height / 2 ? height : 0]
  return `${roundRect(width, height, Math.min(width, height) / 6)}${polygon([
    foot,
    [x, y],
    [foot[0] + width * 0.2, foot[1]],
  ])}`
}

const donut: Outline = (width, height, adjust) => {
  const ring = (Math.min(width, height) * adjust('adj', 25_000)) / 100_000
  const [rx, ry] = [width / 2 - ring, height / 2 - ring]
  // The hole is drawn against the direction of the outer ellipse, so that the usual nonzero fill
  // rule leaves it empty.
  const hole = `A${rx} ${ry} 0 1 0`
  return `${ellipse(width, height, adjust)}M${ring} ${height / 2}${hole} ${width - ring} ${height / 2}${hole} ${ring} ${height / 2}Z`
}

const cross: Outline = (width, height, adjust) => {
  // The corners cut out are squares of this side: 80 by 80 at 25,000 loses 20 at each corner.
  const arm = (Math.min(width, height) * adjust('adj', 25_000)) / 100_000
  return `M${arm} 0H${width - arm}V${arm}H${width}V${height - arm}H${width - arm}V${height}H${arm}V${height - arm}H0V${arm}H${arm}Z`
}

const round =
  (part: number): Outline =>
  (width, height, adjust) =>
    roundRect(width, height, (Math.min(width, height) * adjust('adj', part)) / 100_000)

const OUTLINES: Readonly<Record<string, Outline>> = {
  ellipse,
  donut,
  roundRect: round(16_667),
  flowChartAlternateProcess: round(16_667),
  flowChartTerminator: round(50_000),
  flowChartConnector: ellipse,
  // The setting moves the top corner along the upper edge, with 0 at the left and 100,000 at the
  // right.
  triangle: (width, height, adjust) =>
    polygon([
      [(width * adjust('adj', 50_000)) / 100_000, 0],
      [width, height],
      [0, height],
    ]),
  rtTriangle: scaled([0, 0], [1, 1], [0, 1]),
  diamond: scaled([0.5, 0], [1, 0.5], [0.5, 1], [0, 0.5]),
  flowChartDecision: scaled([0.5, 0], [1, 0.5], [0.5, 1], [0, 0.5]),
  flowChartInputOutput: scaled([0.2, 0], [1, 0], [0.8, 1], [0, 1]),
  parallelogram: slanted(false),
  trapezoid: slanted(true),
  homePlate: pointed(false),
  chevron: pointed(true),
  pentagon: regular(5),
  hexagon: scaled([0.25, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0.25, 1], [0, 0.5]),
  octagon: regular(8, Math.PI / 8),
  star4: regular(4, undefined, 0.4),
  star5: regular(5, undefined, 0.4),
  star6: regular(6, undefined, 0.58),
  star8: regular(8, undefined, 0.75),
  plus: cross,
  mathPlus: cross,
  rightArrow: arrow((point) => point),
  leftArrow: arrow(([x, y], width) => [width - x, y]),
  downArrow: arrow(([x, y]) => [y, x], true),
  upArrow: arrow(([x, y], _width, height) => [y, height - x], true),
  wedgeRectCallout: bubble,
  wedgeRoundRectCallout: bubble,
  wedgeEllipseCallout: bubble,
  line: (width, height) => `M0 0L${width} ${height}`,
  straightConnector1: (width, height) => `M0 0L${width} ${height}`,
  bentConnector2: (width, height) => `M0 0H${width}V${height}`,
  // Goes across to the bend, down the whole height, then across the rest. At 200 wide and 50,000
  // the bend is at 100.
  bentConnector3: (width, height, adjust) =>
    `M0 0H${(width * adjust('adj1', 50_000)) / 100_000}V${height}H${width}`,
  curvedConnector3: (width, height) =>
    `M0 0C${width / 2} 0 ${width / 2} ${height} ${width} ${height}`,
}

/** Nothing for a plain box. */
export const outlineOf = (
  name: string,
  width: number,
  height: number,
  adjust: Adjust,
): string | undefined => OUTLINES[name]?.(width, height, adjust)
