import type { ReactNode } from 'react'
import './runtime-controls.css'

interface ControlRowProps {
  readonly title: string
  readonly about?: string
  readonly children: ReactNode
  /** Stands below both. */
  readonly more?: ReactNode
}

/** What can be set at the left, how at the right. */
export function ControlRow({ title, about, children, more }: ControlRowProps) {
  return (
    <div className="control-row">
      <div>
        <div className="control-title">{title}</div>
        {about && <p>{about}</p>}
      </div>
      {children}
      {more}
    </div>
  )
}
