import { useTexts } from '../../../lib/i18n'
import './collection.css'
import './items.css'

export type SkeletonKind = 'cards' | 'rows'

/** How wide the bars of a card and of a row are, in parts of a hundred: no two lines alike. */
const WIDTHS = [
  [34, 62],
  [46, 38],
  [28, 54],
  [52, 44],
  [40, 66],
  [31, 48],
] as const

interface SkeletonsProps {
  readonly kind?: SkeletonKind
  readonly count?: number
}

/** Where items will be, while there is nothing else to show. */
export function Skeletons({ kind = 'cards', count = 6 }: SkeletonsProps) {
  const t = useTexts('library')
  return (
    <output
      className={kind === 'cards' ? 'item-grid' : 'item-rows'}
      aria-busy="true"
      aria-label={t('collection.loading')}
    >
      {Array.from({ length: count }, (_, at) => (
        <div key={at} className={kind === 'cards' ? 'card item item-card' : 'item item-row'}>
          <div className="item-main">
            {WIDTHS[at % WIDTHS.length]?.map((width) => (
              <ShimmerBlock key={width} width={width} />
            ))}
          </div>
        </div>
      ))}
    </output>
  )
}

/** A bar where a text will be, as wide as so many parts of a hundred. */
const ShimmerBlock = ({ width }: { readonly width: number }) => (
  <span className="shimmer" style={{ width: `${width}%` }} />
)
