import type { ReactNode } from 'react'
import { IconButton } from '../../../ui'
import { closePanel, type PanelName } from './open-panels'
import './panel-head.css'

interface PanelHeadProps {
  readonly of: PanelName
  readonly title: string
  /** What the panel belongs to. */
  readonly about: string
  readonly closeLabel: string
  /** Buttons before the one that closes it. */
  readonly children?: ReactNode
}

/** Names a panel beside the talk, and closes it. */
export function PanelHead({ of, title, about, closeLabel, children }: PanelHeadProps) {
  return (
    <header className="code-panel-head">
      <h2>{title}</h2>
      <span className="panel-about">{about}</span>
      {children}
      <IconButton
        of="close"
        size="sm"
        iconSize={16}
        label={closeLabel}
        onClick={() => closePanel(of)}
      />
    </header>
  )
}
