/** What one notice above the composer says and offers. */
export interface ComposerNotice {
  /** Dismissals go by it. */
  readonly key: string
  readonly tone: 'neutral' | 'warning' | 'danger'
  readonly icon: 'clock' | 'warning' | 'refresh'
  readonly title?: string
  readonly body?: string
  /** What a program said, for those who ask. */
  readonly detail?: string
  readonly chooseModel?: boolean
  readonly addCredits?: boolean
  readonly viewBudgets?: boolean
  /** Tells why somebody goes to add credits. */
  readonly billingTrigger?: string
  readonly reopen?: boolean
  readonly reopening?: boolean
  readonly allowWrites?: boolean
  readonly actionDisabled?: boolean
  readonly dismissible?: boolean
  /** The messages that wait show in its place. */
  readonly queue?: boolean
}
