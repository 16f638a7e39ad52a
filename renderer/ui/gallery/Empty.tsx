/*
 * Shows empty and failed views, then a row with the sprites found in SPRITES.
 */
import { EmptyState, PixelSprite, SPRITES, type SpriteName } from '..'
import type { SectionProps } from './samples'

/**
 * Object.keys is typed as string[], hence the cast. A sprite added to SPRITES appears in the row
 * without a change here.
 */
const NAMES = Object.keys(SPRITES) as readonly SpriteName[]

export function Empty({ words }: SectionProps) {
  // In the row, a sprite's size is three times the length of its first line: 16 gives 48. Without
  // any lines, the fallback of 12 gives 36.
  return (
    <>
      <div className="two">
        <EmptyState
          icon={<PixelSprite name="coin" size={48} />}
          title={words.emptyTitle}
          description={words.emptyText}
          action={{ label: words.emptyAction }}
        />
        <EmptyState
          icon={<PixelSprite name="wrench" size={48} />}
          title={words.failedTitle}
          description={words.failedText}
          action={{ label: words.retry, primary: true }}
        />
      </div>
      <EmptyState size="sm" title={words.emptyTitle} description={words.emptyText} />
      <div className="row">
        {NAMES.map((name) => (
          <PixelSprite
            key={name}
            name={name}
            size={(SPRITES[name].rows[0]?.length ?? 12) * 3}
            title={name}
            bob
          />
        ))}
      </div>
    </>
  )
}
