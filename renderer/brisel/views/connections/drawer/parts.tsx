import type { ReactNode } from 'react'
import './drawer.css'

interface DrawerPartProps {
  readonly title: ReactNode
  readonly intro?: ReactNode
  readonly children?: ReactNode
}

export const DrawerPart = ({ title, intro, children }: DrawerPartProps) => (
  <section className="drawer-part">
    <h3>{title}</h3>
    {intro && <p className="connection-note">{intro}</p>}
    {children}
  </section>
)

interface FactProps {
  readonly label: string
  readonly children?: ReactNode
  /** Written as a machine writes it. */
  readonly isMono?: boolean
  readonly isKept?: boolean
}

export const Fact = ({ label, children, isMono, isKept }: FactProps) => (
  <div>
    <dt>{label}</dt>
    <dd className={isMono ? 'mono' : undefined} data-kept={isKept || undefined}>
      {children}
    </dd>
  </div>
)
