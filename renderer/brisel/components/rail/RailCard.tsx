import { useState, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import './rail.css'

interface RailCardProps {
  readonly title: string
  readonly children: ReactNode
}

/** A part of the rail that folds. */
export function RailCard({ title, children }: RailCardProps) {
  const t = useTexts('shell')
  const [isOpen, setIsOpen] = useState(true)
  return (
    <section className="rail-card">
      <h2>
        <button
          type="button"
          className="rail-card-head"
          aria-expanded={isOpen}
          title={t(isOpen ? 'rail.card.collapse' : 'rail.card.expand')}
          onClick={() => setIsOpen(!isOpen)}
        >
          <span className="grow">{title}</span>
          <Icon of={isOpen ? 'chevDown' : 'chevRight'} size={12} />
        </button>
      </h2>
      {isOpen && children}
    </section>
  )
}

interface RailHeadingProps {
  readonly title: string
  /** Said when there are several. */
  readonly count?: number
  readonly children?: ReactNode
}

/** Names a list within a card. What adds to the list stands at its end. */
export const RailHeading = ({ title, count = 0, children }: RailHeadingProps) => (
  <div className="rail-heading">
    <h3 className="grow cut">
      {title}
      {count > 1 && ` · ${count}`}
    </h3>
    {children}
  </div>
)
