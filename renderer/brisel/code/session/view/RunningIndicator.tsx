import { useEffect, useState } from 'react'
import { WorkingIndicator } from '../../../components/chat/steps/WorkingIndicator'
import { formatRunningElapsed } from '../timeline/durations'
import './timeline.css'
import '../../../components/chat/steps/steps.css'

interface RunningIndicatorProps {
  readonly label: string
  /** Where in its plan the agent is. */
  readonly step: string
  /** When the turn began. Not a number where that is not known. */
  readonly startedAt: number
}

/** What the agent does right now. */
export const RunningIndicator = ({ label, step, startedAt }: RunningIndicatorProps) => (
  <div className="log">
    <div className="log-head is-live">
      <WorkingIndicator slotId="code" />
      <output className="cut">
        {label} {step && <span className="running-step">{step}</span>}
      </output>
      {Number.isFinite(startedAt) && <Elapsed since={startedAt} />}
    </div>
  </div>
)

/** Nobody wants to hear it every second. */
function Elapsed({ since }: { readonly since: number }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <span className="running-time" aria-hidden="true">
      {formatRunningElapsed(now - since)}
    </span>
  )
}
