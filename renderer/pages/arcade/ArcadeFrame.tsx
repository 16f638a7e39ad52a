import { type ReactNode, useEffect, useRef } from 'react'
import type { SpriteName } from '../../ui'
import { ArcadeRoom } from './ArcadeRoom'
import './arcade.css'

const CAPTION = `© ${new Date().getFullYear()}`

export interface ArcadeFrameProps {
  readonly title?: string
  readonly subtitle?: string
  readonly hudRight?: string
  /** The screen waits for the person. */
  readonly caret?: boolean
  /** The sprite that stands on the screen, and so not in the room. */
  readonly inUse?: SpriteName
  readonly children?: ReactNode
}

export function ArcadeFrame(props: ArcadeFrameProps) {
  const { title, subtitle, hudRight = CAPTION, children } = props
  const heading = useRef<HTMLHeadingElement>(null)
  // What was pressed on the screen before is gone: reading and tabbing go on from the new title.
  useEffect(() => heading.current?.focus({ preventScroll: true }), [title])
  return (
    <div className="arc-root">
      <ArcadeRoom inUse={props.inUse} />
      <header className="arc-hud">
        <div className="arc-hud-middle">
          {title && (
            <h1 className="arc-title" ref={heading} tabIndex={-1}>
              {title}
              {props.caret && <span className="arc-caret" aria-hidden="true" />}
            </h1>
          )}
          {subtitle && <p className="arc-sub">— {subtitle} —</p>}
        </div>
        <span className="arc-hud-right">{hudRight}</span>
      </header>
      <main className="arc-stage">{children}</main>
    </div>
  )
}
