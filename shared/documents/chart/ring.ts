import { wordsAt, type ChartView, type Drawing, type Figures } from './drawing'
import { truncateLabel } from './numbers'
import { donutArcs } from './shapes'

const WIDEST = 200
const OF_WIDTH = 0.45
const HOLE = 0.62
const LONGEST_LABEL = 18

/** What each label has of the first series, and which part of the whole that is. */
export function sharesOf({ labels, series }: Figures) {
  const values = labels.map((_, at) => Math.max(0, series[0]?.values[at] ?? 0))
  const total = values.reduce((sum, value) => sum + value, 0)
  return values.map((value) => ({ value, share: total === 0 ? 0 : value / total }))
}

/** The shares of the first series, around their sum. */
export function drawRing(view: ChartView): Drawing {
  const { labels, width, fmt, hover = null, whole = '' } = view
  const shares = sharesOf(view)
  const values = shares.map(({ value }) => value)
  const radius = Math.min(WIDEST, width * OF_WIDTH) / 2
  const slices = donutArcs(values, radius, radius * HOLE).filter(({ value }) => value > 0)
  const sum = hover === null ? values.reduce((all, value) => all + value, 0) : values[hover]
  const name = hover === null ? whole : truncateLabel(labels[hover] ?? '', LONGEST_LABEL)
  return {
    height: radius * 2,
    shapes: slices.map(({ path, index }) => {
      const opacity = hover === null || hover === index ? 1 : 0.45
      return { path, fill: index, stroke: 'surface', strokeWidth: 2, opacity }
    }),
    words: [
      wordsAt(radius, radius + (whole ? -2 : 6), fmt(sum), 'middle', 'sum'),
      wordsAt(radius, radius + 15, name),
    ],
    labelAt: (x, y) => {
      const [right, up] = [x - radius, radius - y]
      const distance = Math.hypot(right, up)
      if (distance > radius || distance < radius * HOLE) return null
      let left = (Math.atan2(right, up) / (Math.PI * 2) + 1) % 1
      const at = shares.findIndex(({ share }) => (left -= share) < 0)
      return at < 0 ? null : at
    },
  }
}
