/*
 * Renders a thought as markdown in the size of the steps, without forms or charts.
 */
import { memo } from 'react'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import { closeOpenCodeFence } from './open-code-fence'

/** What the agent thinks aloud. */
export const ThoughtText = memo(function ThoughtText(props: {
  readonly text: string
  /**
   * While true, marks left open are closed for display: "call `foo" gets its second backtick.
   */
  readonly live?: boolean
}) {
  const { text, live = false } = props
  return (
    <MarkdownContent
      text={live ? closeOpenCodeFence(text) : text}
      size="steps"
      softBreaks
      enableForms={false}
      enableCharts={false}
      animateStreamingWords={false}
    />
  )
})
