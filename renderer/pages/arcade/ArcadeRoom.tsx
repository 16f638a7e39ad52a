import { PixelSprite, type SpriteName } from '../../ui'
import './arcade.css'

/** The side of one pixel of the room, and of the title's. Nothing in the room is finer. */
const PIXEL = 4

type Block = readonly [x: number, y: number, width: number, height: number]

/** Drawn on a sheet of 300 by 200 pixels, whose middle is the middle of the window. */
const FRAME: readonly Block[] = [
  [18, 44, 52, 2],
  [18, 104, 52, 2],
  [18, 46, 2, 58],
  [68, 46, 2, 58],
  [43, 46, 2, 58],
  [20, 74, 48, 2],
]
const SKY: readonly Block[] = [[20, 46, 48, 58]]
const STARS: readonly Block[] = [
  [25, 52, 1, 1],
  [38, 92, 1, 1],
  [40, 50, 1, 1],
]
const FAINT_STARS: readonly Block[] = [
  [33, 61, 1, 1],
  [29, 78, 1, 1],
  [47, 70, 1, 1],
  [59, 88, 1, 1],
  [50, 97, 1, 1],
  [24, 95, 1, 1],
]
const MOON: readonly Block[] = [
  [55, 52, 6, 1],
  [54, 53, 5, 1],
  [53, 54, 4, 4],
  [54, 58, 5, 1],
  [55, 59, 6, 1],
]
const SUN: readonly Block[] = [
  [55, 51, 6, 10],
  [53, 53, 10, 6],
  [54, 52, 8, 8],
]
const CLOUDS: readonly Block[] = [
  [24, 66, 14, 3],
  [27, 64, 7, 2],
  [46, 86, 16, 3],
  [50, 84, 8, 2],
]
const SILL_AND_SHELF: readonly Block[] = [
  [16, 106, 56, 3],
  [226, 92, 54, 3],
]
const BRACKETS: readonly Block[] = [
  [232, 95, 2, 4],
  [272, 95, 2, 4],
]

/** Drawn from the middle of the window's upper edge. */
const SHADE: readonly Block[] = [
  [-2, 0, 4, 1],
  [-7, 1, 14, 1],
  [-10, 2, 20, 1],
  [-12, 3, 24, 1],
  [-13, 4, 26, 1],
]
const BULB: readonly Block[] = [[-9, 5, 18, 1]]

/** Enough for the highest window. */
const BEAM_STEPS = 140

function beam(growth: number): readonly Block[] {
  return Array.from({ length: BEAM_STEPS }, (_, step) => {
    const half = Math.round(13 + step * growth)
    return [-half, 6 + step * 4, half * 2, 4]
  })
}

/** Single pixels in front of the light's edge, so that it fades. */
const softened = (blocks: readonly Block[]): readonly Block[] =>
  blocks.flatMap(([x, y, width]) =>
    [
      [2, 0],
      [2, 2],
      [4, 1],
      [4, 3],
    ].flatMap(([out = 0, down = 0]): readonly Block[] => [
      [x - out, y + down, 1, 1],
      [x + width - 1 + out, y + down, 1, 1],
    ]),
  )

const INNER_BEAM = beam(1.3)
const OUTER_BEAM = beam(2.1)
const LIGHT = [...OUTER_BEAM, ...softened(OUTER_BEAM)]

interface PixelsProps {
  readonly blocks: readonly Block[]
  /** The name of one of the room's colours. */
  readonly fill: string
  readonly opacity?: number
}

function Pixels({ blocks, fill, opacity }: PixelsProps) {
  const path = blocks.map(([x, y, width, height]) => `M${x} ${y}h${width}v${height}h-${width}z`)
  return <path d={path.join('')} fill={`var(--room-${fill})`} opacity={opacity} />
}

interface ThingProps {
  readonly name: SpriteName
  readonly width: number
  /** Pixels from the middle of the window. */
  readonly x: number
  readonly bob?: boolean
}

function Thing({ name, width, x, bob }: ThingProps) {
  const style = { position: 'absolute', bottom: 0, left: x * PIXEL } as const
  return <PixelSprite name={name} size={width * PIXEL} bob={bob} style={style} />
}

export interface ArcadeRoomProps {
  /** What the screen itself shows is not on its place in the room. */
  readonly inUse?: SpriteName
}

/** A lamp, a window and a bench. By day or by night, as the theme is. */
export function ArcadeRoom({ inUse }: ArcadeRoomProps) {
  return (
    <div className="arc-room" aria-hidden="true">
      <svg className="arc-sheet arc-light" viewBox="0 0 1 1" width={PIXEL} height={PIXEL}>
        <Pixels blocks={INNER_BEAM} fill="light" />
        <Pixels blocks={LIGHT} fill="light" />
        <Pixels blocks={SHADE} fill="wood" />
        <Pixels blocks={BULB} fill="lamp" />
      </svg>
      <svg className="arc-sheet arc-far" viewBox="150 100 1 1" width={PIXEL} height={PIXEL}>
        <Pixels blocks={SKY} fill="sky" />
        <g className="arc-at-night">
          <Pixels blocks={STARS} fill="star" />
          <Pixels blocks={FAINT_STARS} fill="star" opacity={0.5} />
          <Pixels blocks={MOON} fill="moon" />
        </g>
        <g className="arc-at-day">
          <Pixels blocks={SUN} fill="moon" />
          <Pixels blocks={CLOUDS} fill="star" />
        </g>
        <Pixels blocks={FRAME} fill="frame" />
        <Pixels blocks={SILL_AND_SHELF} fill="wood" />
        <Pixels blocks={BRACKETS} fill="wood-2" />
      </svg>
      <div className="arc-shelf arc-far">
        <Thing name="scroll" width={14} x={82} />
        <Thing name="heart" width={10} x={108} />
      </div>
      <div className="arc-bench">
        {inUse !== 'wrench' && <Thing name="wrench" width={12} x={-96} />}
        {inUse !== 'coin' && <Thing name="coin" width={12} x={-78} />}
        {inUse !== 'vekko' && <Thing name="vekko" width={16} x={66} bob />}
      </div>
    </div>
  )
}
