/*
 * Draws a mark, a bold title and optional text as one section, the shape that task outcomes,
 * denied approvals, command results and session notices share. The text is repeated as its
 * tooltip, and tone is handed on as data-tone.
 */
import type { ReactNode } from 'react'
import { Icon, type IconName } from '../../../../ui'
import './timeline.css'
import '../../../components/chat/steps/steps.css'

interface TimelineRecordProps {
  readonly icon: IconName
  readonly title: string
  readonly text?: string
  readonly tone?: string
  readonly children?: ReactNode
}

/** Something that was decided or happened, in a line. */
export const TimelineRecord = ({ icon, title, text, tone, children }: TimelineRecordProps) => (
  <section className="timeline-record" data-tone={tone}>
    <span className="log-mark">
      <Icon of={icon} size={12} />
    </span>
    <b>{title}</b>
    {text && <p title={text}>{text}</p>}
    {children}
  </section>
)
