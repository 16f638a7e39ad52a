import type {
  ComponentPropsWithRef,
  HTMLAttributes,
  KeyboardEvent,
  MouseEvent,
  ReactNode,
  Ref,
} from 'react'
import { cx } from '../cx'
import './containers.css'

type CardElement = 'div' | 'button' | 'article' | 'section' | 'li'
type Activate = (event: MouseEvent | KeyboardEvent) => void

/** Makes a surface press like a button; a native one needs no help with keys. */
export function activationProps(as: CardElement, onActivate?: Activate): HTMLAttributes<Element> {
  if (!onActivate) return {}
  if (as === 'button') return { onClick: onActivate }
  return {
    role: 'button',
    tabIndex: 0,
    onClick: onActivate,
    onKeyDown: (event) => {
      const own = event.target === event.currentTarget
      if (!own || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      onActivate(event)
    },
  }
}

interface SurfaceProps extends Omit<ComponentPropsWithRef<'div'>, 'ref'> {
  readonly as?: CardElement
  readonly onActivate?: Activate
  readonly children?: ReactNode
  readonly ref?: Ref<HTMLElement>
}

function Surface({ as = 'div', onActivate, ref, ...rest }: SurfaceProps) {
  // One set of attributes serves every element that a surface may be.
  const Element = as as 'div'
  return (
    <Element
      ref={ref as Ref<HTMLDivElement>}
      {...(as === 'button' ? { type: 'button' } : undefined)}
      {...activationProps(as, onActivate)}
      {...rest}
    />
  )
}

export interface CardProps extends SurfaceProps {
  readonly selected?: boolean
  readonly interactive?: boolean
  /** Fills a selected card with the accent's tint. */
  readonly tinted?: boolean
  readonly flat?: boolean
  readonly variant?: 'glass' | 'dashed'
  readonly padding?: 'default' | 'compact' | 'snug' | 'cozy' | 'none'
}

/** For a thing that opens. What is only to be read needs no card. */
export function Card({
  interactive = false,
  selected = false,
  tinted = false,
  flat = false,
  variant,
  padding = 'default',
  className,
  ...rest
}: CardProps) {
  const look = cx(
    'card',
    interactive && 'interactive',
    selected && 'selected',
    tinted && 'tinted',
    flat && 'flat',
    variant,
    padding !== 'default' && padding,
    className,
  )
  return <Surface className={look} {...rest} />
}

export interface CardRowProps extends SurfaceProps {
  readonly selected?: boolean
}

export function CardRow({ selected = false, className, ...rest }: CardRowProps) {
  return <Surface className={cx('card-row', selected && 'selected', className)} {...rest} />
}
