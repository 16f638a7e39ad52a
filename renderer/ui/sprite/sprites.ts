/**
 * Keeps pixel art as rows of letters and cuts it into horizontal runs for drawing. Each letter is
 * looked up in the palette of its own art, and a dot leaves a gap. pixelRuns goes from the top row
 * down and joins equal neighbours within a row, never across rows, so a drawing needs fewer shapes
 * than one a pixel. The wrench's first row, "..ss....ss..", gives two runs of width 2, at x 2 and
 * x 8.
 */
export interface SpriteArt {
  /** One letter a colour. */
  readonly palette: Readonly<Record<string, string>>
  /** One letter a pixel; "." is clear. */
  readonly rows: readonly string[]
}

/** The pixel art of the first run, which comes back in views that are still empty. */
export const SPRITES = {
  vekko: {
    palette: { g: '#4ade80', d: '#16652f', w: '#d9ffe6', k: '#0a0a13' },
    rows: [
      '...gg......gg...',
      '....g......g....',
      '..gggggggggggg..',
      '.gggggggggggggg.',
      '.ggkkkkkkkkkkgg.',
      '.gkkwwkkkkwwkkg.',
      '.gkkwwkkkkwwkkg.',
      '.gkkkkkkkkkkkkg.',
      '.ggkkkkkkkkkkgg.',
      '.gggggggggggggg.',
      '.dggggkkkkggggd.',
      '..dggggggggggd..',
      '...dddd..dddd...',
      '....gg....gg....',
      '...ggg....ggg...',
    ],
  },
  coin: {
    palette: { y: '#fbbf24', o: '#b87708', w: '#fff3cf' },
    rows: [
      '....yyyy....',
      '..ywwyyyyo..',
      '.ywwyyyyyyo.',
      '.ywyyyooyyo.',
      'ywyyyyooyyyo',
      'yyyyyyooyyyo',
      'yyyyyyooyyyo',
      'yyyyyyooyyyo',
      '.yyyyyooyyo.',
      '.yyyyyyyyyo.',
      '..oyyyyyoo..',
      '....oooo....',
    ],
  },
  scroll: {
    palette: { p: '#e8dcb8', s: '#a8946a', r: '#3dd6f5', t: '#5b5d78' },
    rows: [
      '.rrrrrrrrrrrr.',
      'rrrrrrrrrrrrrr',
      '.rrrrrrrrrrrr.',
      '..ppppppppps..',
      '..pttttttpps..',
      '..ppppppppps..',
      '..ptttttttps..',
      '..ppppppppps..',
      '..pttttpppps..',
      '..ppppppppps..',
      '..ptttttttps..',
      '..ppppppppps..',
      '.rrrrrrrrrrrr.',
      'rrrrrrrrrrrrrr',
      '.rrrrrrrrrrrr.',
    ],
  },
  wrench: {
    palette: { s: '#b9bdd4', d: '#5b5d78' },
    rows: [
      '..ss....ss..',
      '.ss......ss.',
      '.ss......ss.',
      '.sss....sss.',
      '..ssssssss..',
      '...ssssss...',
      '....ssss....',
      '....ssss....',
      '....ssss....',
      '....ssss....',
      '....sdds....',
      '....ssss....',
    ],
  },
  bolt: {
    palette: { y: '#fbbf24', w: '#fff3cf' },
    rows: [
      '......wyyy..',
      '.....wyyy...',
      '....wyyy....',
      '...wyyy.....',
      '..wyyyyyyy..',
      '..wyyyyyy...',
      '.....wyy....',
      '....wyy.....',
      '....wy......',
      '...wy.......',
      '...w........',
      '............',
    ],
  },
  globe: {
    palette: { b: '#3dd6f5', d: '#1f7fa0', g: '#4ade80', w: '#d9f7ff' },
    rows: [
      '....bbbbbb....',
      '..bbwgggbbbb..',
      '.bwwgggggbbbb.',
      '.bwbggggbbgbb.',
      'bbbbgggbbggggb',
      'bbbbbggbbgggbb',
      'bbbbbbbbbbggbd',
      'bbggbbbbbbbgbd',
      'bbggggbbbbbbbd',
      'bbggggbbbbggbd',
      '.bbgggbbbbgbd.',
      '.bbbgbbbbbbdd.',
      '..bbbbbbbddd..',
      '....dddddd....',
    ],
  },
  heart: {
    palette: { r: '#f87168', w: '#ffd9d6' },
    rows: [
      '.rrr..rrr.',
      'rwwrrrrrrr',
      'rwrrrrrrrr',
      'rrrrrrrrrr',
      'rrrrrrrrrr',
      '.rrrrrrrr.',
      '..rrrrrr..',
      '...rrrr...',
      '....rr....',
    ],
  },
} as const satisfies Readonly<Record<string, SpriteArt>>

/**
 * The names follow the keys of SPRITES, so new art extends them by itself. This works because
 * "satisfies" checks the shape without widening the keys to string, as a type annotation would.
 */
export type SpriteName = keyof typeof SPRITES

/**
 * A stretch of one letter in one row, one pixel high. The bolt's row "..wyyyyyy..." becomes a "w"
 * run at x 2 of width 1 and a "y" run at x 3 of width 6.
 */
export interface PixelRun {
  /**
   * Counted from the left edge with the clear pixels included, since it is the place of the match
   * in the row.
   */
  readonly x: number
  readonly y: number
  /**
   * At least 1: the pattern needs one letter before it looks for repeats.
   */
  readonly width: number
  /**
   * "none" when the palette lacks the letter, so the run stays in the list but its rect has no
   * fill.
   */
  readonly colour: string
}

/** One piece for every run of a colour. */
export const pixelRuns = ({ palette, rows }: SpriteArt): readonly PixelRun[] =>
  rows.flatMap((row, y) =>
    [...row.matchAll(/([^.])\1*/g)].map((run) => ({
      x: run.index,
      y,
      width: run[0].length,
      colour: palette[run[1] ?? ''] ?? 'none',
    })),
  )
