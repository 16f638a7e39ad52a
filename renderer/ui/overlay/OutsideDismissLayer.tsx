import type { ComponentPropsWithRef } from 'react'
import { cx } from '../cx'
import './overlay.css'

export interface OutsideDismissLayerProps extends ComponentPropsWithRef<'div'> {
  readonly onPress: () => void
  readonly zIndex: number
}

/** Lies one step below a popup, over the whole window, so that any press beside the popup is its. */
export function OutsideDismissLayer({
  onPress,
  zIndex,
  className,
  style,
  ...rest
}: OutsideDismissLayerProps) {
  return (
    <div
      role="presentation"
      className={cx('outside-layer', className)}
      style={{ zIndex, ...style }}
      onPointerDown={(event) => {
        event.preventDefault()
        onPress()
      }}
      onContextMenu={(event) => event.preventDefault()}
      {...rest}
    />
  )
}
