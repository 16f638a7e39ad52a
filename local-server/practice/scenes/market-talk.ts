/*
 * Draws a talk of five slides out of plain ellipses, rectangles and lines of text. Small builders
 * turn a name, a colour and a place into a figure or words, and one function for each slide
 * arranges them on a ground of 1280 by 720. The texts come in from outside, while places, sizes
 * and the three sums of money are fixed here. Order within a slide matters, since later shapes
 * cover earlier ones: water hides the loaf, and the counter lies over the shadow.
 */
import { presentation } from '../../office/presentation'
import { COLOURS } from '../../office/slide'
import type { Figure, Place, Slide, Words } from '../../office/slide'
import type { SceneTexts } from './texts/scene-texts'

const { flour, harbour, crust, crumb, awning, quiet, mist } = COLOURS
const TITLE = 76

type Talk = SceneTexts['slides']

/**
 * Takes the kind first, so that each kind becomes a builder of its own. `more` is spread last and
 * can therefore override any of the other properties.
 */
const shape =
  (kind: Figure['kind']) =>
  (name: string, fill: string, place: Place, more: Partial<Figure> = {}): Figure => ({
    name,
    kind,
    fill,
    place,
    ...more,
  })
const rect = shape('rect')
const ellipse = shape('ellipse')
const rounded = shape('roundRect')
/**
 * A slash in the crust: a narrow rounded bar, tilted by 24 unless told otherwise. The place is
 * that of the upright bar.
 */
const cut = (place: Place, fill: string = crumb, turn = 24) => rounded('Cut', fill, place, { turn })

/**
 * A line break in the text starts a new line on the slide, but becomes a space in the shape's
 * name.
 */
const words =
  (font: Words['font']) =>
  (text: string, place: Place, size: number, colour: string, more: Partial<Words> = {}): Words => ({
    name: text.replaceAll('\n', ' '),
    kind: 'words',
    lines: text.split('\n'),
    font,
    place,
    size,
    colour,
    ...more,
  })
const serif = words('serif')
const sans = words('sans')

/**
 * The place holds one line at this size. A slide whose top is taken moves it down by `y`, as the
 * one with the awning does.
 */
const heading = (text: string, y = 64) =>
  serif(text, [80, y, 1120, 96], TITLE, harbour, { spacing: -1.5 })
const underHeading = (text: string) => sans(text, [80, 168, 1120, 40], 26, quiet)
const from = (text: string) => sans(text, [82, 630, 400, 32], 20, mist)

/** The loaf is the sun, and the water covers what has not risen yet. */
const loafAtSea = (y: number, water: string, light: readonly Place[]): readonly Figure[] => [
  ellipse('Loaf', crust, [650, y, 540, 540]),
  ...[
    [760, 100, 146],
    [857, 54, 194],
    [955, 54, 194],
    [1052, 100, 146],
  ].map(([x = 0, below = 0, height = 0]) => cut([x, y + below, 28, height])),
  rect('Water', water, [0, 496, 1280, 224]),
  ...light.map((place) => rounded('Light on the water', crust, place)),
]

/**
 * With the loaf at 190 its middle lies at 460, just above the water at 496, so a little more than
 * half of it shows. The last slide sets it at 400, where 96 remain in sight and the two outer
 * cuts, which begin at 500, are under water.
 */
const opening = (talk: Talk): Slide => ({
  ground: flour,
  shapes: [
    ...loafAtSea(190, harbour, [
      [685, 520, 470, 9],
      [771, 550, 350, 9],
      [787, 580, 230, 9],
      [872, 610, 140, 9],
      [886, 640, 60, 9],
    ]),
    serif(talk.opening, [80, 84, 640, 260], 104, harbour, { leading: 0.88, spacing: -2 }),
    sans(talk.occasion, [82, 330, 560, 40], 26, harbour),
    from(talk.bakery),
  ],
})

const SATURDAYS = 22
/**
 * Counted from zero: 4 is the fifth Saturday. Three of 22 leave 19 on which everything was sold,
 * which has to agree with what the texts say.
 */
const BREAD_WAS_LEFT = [4, 13, 20]

/** One place on the shelf for each Saturday. */
const argument = (talk: Talk): Slide => ({
  ground: flour,
  shapes: [
    heading(talk.soldOut),
    underHeading(talk.soldOutSince),
    ...Array.from({ length: SATURDAYS }, (_, at) => {
      // Eleven places of 96 with gaps of 6.4 fill the width exactly: the last begins at 80 + 10 *
      // 102.4 = 1104 and ends at 1200, like the shelf.
      const x = Math.round(80 + (at % 11) * 102.4)
      // Each row rests on its shelf: 262 + 96 = 358, and 402 + 96 = 498.
      const y = at < 11 ? 262 : 402
      if (!BREAD_WAS_LEFT.includes(at)) return [ellipse('Gone', 'EBDDC4', [x, y, 96, 96])]
      return [
        ellipse('Loaf left', crust, [x, y, 96, 96]),
        cut([x + 25, y + 23, 8, 32]),
        cut([x + 44, y + 17, 8, 38]),
        cut([x + 63, y + 23, 8, 32]),
      ]
    }).flat(),
    rect('Shelf', harbour, [80, 358, 1120, 6]),
    rect('Shelf', harbour, [80, 498, 1120, 6]),
    serif(talk.market, [80, 560, 540, 90], 32, harbour, { leading: 0.98 }),
    serif(talk.customers, [670, 560, 530, 90], 32, harbour, { leading: 0.98 }),
  ],
})

const awningOver = (): readonly Figure[] =>
  Array.from({ length: 17 }, (_, at) => {
    // Starts half a stripe off the left edge and ends at 1320, beyond the right one, so no gap
    // shows at either side. The circle is centred on the lower edge of its stripe, at 84, and its
    // lower half makes the scallop.
    const [x, colour] = [at * 80 - 40, at % 2 === 0 ? awning : flour]
    return [rect('Awning', colour, [x, 0, 80, 84]), ellipse('Awning', colour, [x, 44, 80, 80])]
  }).flat()

/**
 * Stands on the counter, as the knot and the seeded loaf do: top and height add up to 528, where
 * the counter begins.
 */
const rye: readonly Figure[] = [
  ellipse('Rye', '7A4023', [100, 352, 200, 176]),
  cut([159, 376, 11, 60]),
  cut([195, 376, 11, 78]),
  cut([231, 376, 11, 60]),
]

/**
 * The cuts climb about 21 for every 47 to the right, which follows the loaf's own tilt of 24
 * degrees. Another turn needs other places here.
 */
const baguette: readonly Figure[] = [
  rounded('Baguette', crust, [352, 426, 250, 62], { turn: -24 }),
  ...[
    [401, 465],
    [448, 444],
    [496, 422],
    [543, 401],
  ].map(([x = 0, y = 0]) => cut([x, y, 10, 48], crumb, 28)),
]

/**
 * Ellipses in two colours by turns, from the largest to the smallest, so each leaves a ring of the
 * one beneath. In another order the large ones would hide the small.
 */
const knot: readonly Figure[] = [
  ...(
    [
      [684, 364, 168, 164],
      [700, 384, 134, 130],
      [708, 386, 124, 118],
      [728, 404, 84, 82],
      [732, 410, 76, 70],
      [750, 428, 38, 34],
    ] as const
  ).map((place, at) => ellipse('Cardamom knot', at % 2 === 0 ? 'C98443' : '8F4A22', place)),
  ...[
    [696, 428],
    [722, 384],
    [764, 372],
    [808, 388],
    [834, 434],
    [818, 478],
    [778, 508],
    [730, 496],
    [740, 440],
    [790, 470],
    [770, 398],
  ].map(([x = 0, y = 0]) => ellipse('Sugar', flour, [x, y, 10, 10])),
]

const seeded: readonly Figure[] = [
  rounded('Seeded loaf', '9A5528', [948, 396, 232, 132], { corner: 0.42 }),
  ...[
    [988, 440, -45],
    [1016, 426, -8],
    [1046, 442, 29],
    [1076, 424, -24],
    [1106, 440, 13],
    [1002, 466, -40],
    [1034, 464, -3],
    [1064, 468, 34],
    [1094, 464, -19],
    [1124, 462, 18],
  ].map(([x = 0, y = 0, turn = 0]) => ellipse('Seed', crumb, [x, y, 16, 9], { turn })),
]

/** The slide is the stall. */
const idea = (talk: Talk): Slide => {
  // `middle` is the centre of the bread above it: the rye spans 100 to 300, so its name is centred
  // on 200. Whoever moves a bread has to move its name too.
  const name = (text: string, middle: number) =>
    serif(text, [middle - 145, 552, 290, 44], 30, flour, { align: 'center' })
  return {
    ground: flour,
    shapes: [
      rect('Shadow of the awning', 'E6D6BC', [0, 84, 1280, 52]),
      ...awningOver(),
      heading(talk.idea, 176),
      ...[rye, baguette, knot, seeded].flat(),
      rect('Counter', harbour, [0, 528, 1280, 192]),
      name(talk.rye, 200),
      name(talk.baguette, 477),
      name(talk.knots, 768),
      name(talk.seeded, 1064),
      sans(talk.season, [80, 642, 620, 32], 20, mist),
      sans(talk.batch, [700, 642, 500, 32], 20, mist, { align: 'right' }),
    ],
  }
}

const PALE = 'E2CDA8'

/** A baguette is the sales of one Saturday, cut to scale. */
const figures = (talk: Talk): Slide => {
  // Each cut is 104 high from 304, so its middle is at 356, the same as the loaf's.
  const cuts = (places: readonly number[], colour: string) =>
    places.map((x) => cut([x, 304, 18, 104], colour, 26))
  const share = (figure: string, name: string, x: number) => [
    serif(figure, [x, 456, 280, 76], 56, harbour),
    sans(name, [x + 2, 528, 290, 34], 22, quiet),
  ]
  // The three parts share 1088, which is the width of 1120 less two gaps of 16. Of 860 in all, 270
  // gets 342 (80 to 422), 230 gets 291 (438 to 729) and 360 gets 455 (745 to 1200). The rectangles
  // overlap the rounded ends, so that only the outer corners are round. A changed sum needs new
  // widths as well as a new figure.
  return {
    ground: flour,
    shapes: [
      heading(talk.brings),
      underHeading(talk.sales),
      rounded('End of the loaf', PALE, [80, 278, 300, 156]),
      rect('Share', PALE, [158, 278, 264, 156]),
      rect('Share', PALE, [438, 278, 291, 156]),
      rect('Share', crust, [745, 278, 377, 156]),
      rounded('End of the loaf', crust, [900, 278, 300, 156]),
      ...cuts([170, 260, 350, 484, 574, 664], flour),
      ...cuts([804, 894, 984, 1074], crumb),
      ...share('270', talk.goods, 80),
      ...share('230', talk.wages, 438),
      serif('360', [740, 446, 440, 150], 136, awning, { leading: 0.9, spacing: -3 }),
      sans(talk.left, [746, 596, 448, 36], 26, harbour, { isBold: true }),
      sans(talk.paidBack, [746, 632, 448, 32], 22, quiet),
    ],
  }
}

/** Evening at the same harbour. */
const end = (talk: Talk): Slide => ({
  ground: harbour,
  shapes: [
    ...loafAtSea(400, '141E33', [
      [770, 520, 300, 9],
      [836, 550, 220, 9],
      [832, 580, 140, 9],
      [902, 610, 80, 9],
      [901, 640, 30, 9],
    ]),
    serif(talk.decision, [80, 84, 1120, 210], 88, flour, { leading: 0.92, spacing: -2 }),
    sans(talk.firstBread, [82, 318, 800, 40], 26, mist),
    from(talk.bakery),
  ],
})

/** Five slides for a stall at the market. */
export const marketTalk = (talk: Talk) =>
  presentation([opening, argument, idea, figures, end].map((slide) => slide(talk)))
