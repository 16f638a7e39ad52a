/*
 * Shows badges, callouts, progress bars and marks of activity as fixed samples. It holds no state:
 * the same words give the same picture, and the buttons inside the danger callout have no
 * handlers.
 */
import {
  Badge,
  Button,
  Callout,
  OrbitMark,
  ProgressBar,
  RunningDot,
  SkeletonBar,
  Spinner,
} from '..'
import type { SectionProps } from './samples'

/**
 * Keeping the literal types lets the variants go to Badge without a cast. Four of the six get a
 * dot, all but default and muted; the inverse badge is left out because it is drawn separately,
 * inside the on-picture span.
 */
const BADGES = ['default', 'accent', 'success', 'warning', 'danger', 'muted'] as const
/**
 * The size is also the text of the badge, so a sample such as "xs" names itself.
 */
const BADGE_SIZES = ['xs', 'sm', 'md', 'lg'] as const

export function Status({ words }: SectionProps) {
  // The two callout buttons are wrapped in a fragment because a prop takes a single expression.
  return (
    <>
      <div className="row">
        {BADGES.map((variant) => (
          <Badge key={variant} variant={variant} dot={variant !== 'default' && variant !== 'muted'}>
            {words.state}
          </Badge>
        ))}
        {BADGE_SIZES.map((size) => (
          <Badge key={size} size={size}>
            {size}
          </Badge>
        ))}
        <span className="on-picture">
          <Badge variant="inverse">{words.state}</Badge>
        </span>
      </div>
      <div className="stack">
        <Callout>{words.info}</Callout>
        <Callout variant="warning" title={words.allowance}>
          {words.allowanceText}
        </Callout>
        <Callout
          variant="danger"
          title={words.cutOff}
          actions={
            <>
              <Button size="sm">{words.retry}</Button>
              <Button size="sm" variant="subtle">
                {words.diagnostics}
              </Button>
            </>
          }
        >
          {words.cutOffText}
        </Callout>
        <Callout variant="success">{words.passed}</Callout>
      </div>
      <div className="two">
        <ProgressBar value={0.6} label={words.allowance} />
        <ProgressBar value={0.92} tone="warning" label={words.allowance} />
      </div>
      <div className="row">
        <Spinner />
        <RunningDot />
        <OrbitMark />
        <OrbitMark state="thinking" />
        <OrbitMark state="done" />
        <OrbitMark state="thinking" size={64} />
        <OrbitMark size={42} />
        <OrbitMark state="done" size={42} />
        <div className="stack grow">
          <SkeletonBar width="70%" />
          <SkeletonBar width="52%" />
        </div>
      </div>
    </>
  )
}
