/** A task to begin with: what people see, and what is put into the composer. */
export interface TaskSample {
  /** In English. People read `sampleLabel`; its slug names the sample for good. */
  readonly label: string
  readonly prompt: string
  /** The person adds material of their own, so the sent text is known by its words. */
  readonly plain?: boolean
  /** The same can be done with the person's own data. Without it, as the mode says. */
  readonly ownData?: boolean
}
