/*
 * Draws a named sprite as an SVG whose units are the pixels of the art. Each run of a colour
 * becomes one rect, and a single path on top covers the lower half of every run for the sheet to
 * style.
 */
import type { CSSProperties } from 'react'
import { cx } from '../cx'
import { pixelRuns, SPRITES, type SpriteArt, type SpriteName } from './sprites'
import './sprite.css'

export interface PixelSpriteProps {
  readonly name: SpriteName
  /** Its width; pixels stay whole at a multiple of its columns (10 to 16). */
  readonly size?: number
  readonly bob?: boolean
  readonly title?: string
  readonly style?: CSSProperties
}

export function PixelSprite({ name, size = 96, bob = false, title, style }: PixelSpriteProps) {
  const art: SpriteArt = SPRITES[name]
  // The first row stands for all, so rows must be equally long. Vekko has 16 columns and 15 rows:
  // at size 96 a pixel is 6 wide and the height is 90.
  const columns = art.rows[0]?.length ?? 1
  const runs = pixelRuns(art)
  return (
    <svg
      className={cx('sprite', bob && 'bobs')}
      width={size}
      height={(size / columns) * art.rows.length}
      viewBox={`0 0 ${columns} ${art.rows.length}`}
      role={title ? 'img' : undefined}
      aria-label={title}
      aria-hidden={title ? undefined : true}
      style={style}
    >
      {runs.map(({ x, y, width, colour }) => (
        <rect key={`${x} ${y}`} x={x} y={y} width={width} height={1} fill={colour} />
      ))}
      <path
        className="sprite-lines"
        d={runs.map(({ x, y, width }) => `M${x} ${y + 0.5}h${width}v.5h-${width}z`).join('')}
      />
    </svg>
  )
}
