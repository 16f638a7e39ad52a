/*
 * Draws a maker's logo as a single path in the colour of the text around it, with a common logo
 * for makers that have none. It is hidden from screen readers.
 */
import type { CSSProperties } from 'react'
import { MODEL_MAKER_LOGOS, OTHER_MAKER_LOGO } from './maker-logos'

interface ModelMakerLogoProps {
  readonly maker: string
  /** Its width. */
  readonly size?: number
  readonly className?: string
  readonly style?: CSSProperties
  /**
   * In pixels, downwards if positive. A `transform` in `style` replaces it.
   */
  readonly nudgeY?: number
}

export function ModelMakerLogo(props: ModelMakerLogoProps) {
  const { maker, size = 15, className, style, nudgeY = 0 } = props
  const { viewBox, path, fillRule } = MODEL_MAKER_LOGOS.get(maker) ?? OTHER_MAKER_LOGO
  // Only a wide logo gets less height: a viewBox of 48 by 24 at size 15 is drawn 7.5 high.
  const [, , width = 1, height = 1] = viewBox.split(' ').map(Number)
  const place: CSSProperties = { display: 'block', flex: 'none', ...style }
  return (
    <svg
      viewBox={viewBox}
      width={size}
      height={width > height ? (size * height) / width : size}
      fill="currentColor"
      aria-hidden="true"
      className={className}
      style={nudgeY === 0 ? place : { transform: `translateY(${nudgeY}px)`, ...place }}
    >
      <path d={path} fillRule={fillRule} clipRule={fillRule} />
    </svg>
  )
}
