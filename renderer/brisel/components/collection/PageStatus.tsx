import { Callout } from '../../../ui'
import './page-status.css'

/** What came of the last thing that was done on a page. */
export interface Told {
  readonly tone: 'success' | 'danger' | 'info'
  readonly text: string
}

/** It stands until the next thing is done, and screen readers tell it when they have finished. */
export const PageStatus = ({ told }: { readonly told: Told | null }) => (
  <output className="page-status">
    {told && (
      <Callout variant={told.tone} role={undefined}>
        {told.text}
      </Callout>
    )}
  </output>
)
