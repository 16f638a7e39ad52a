/** One thing in a page that the agent can act on, with its fields as the agent reads them. */
export interface PageElement {
  /** Numbers begin anew with each document, and are never given twice in one. */
  readonly id: number
  readonly role: string
  readonly name: string
  /** A secret field: its value is never read. */
  readonly value_hidden?: true
  readonly type?: 'password'
  readonly value?: string
  readonly options?: readonly string[]
  readonly checked?: boolean
  readonly disabled?: true
  /** Out of view: a step there scrolls first. */
  readonly offscreen?: true
}

/** What a step would act on: where it names no element, what lies at its point or has the focus. */
export interface AimedAt {
  /** As of elements. "text" for words that are no control. */
  readonly role: string
  readonly name: string
  readonly value?: string
  /** What a dialog says around an "OK" or "Continue", which doesn't tell what it does. */
  readonly question?: string
  /** It opens or closes something in the page, such as a menu. */
  readonly only_shows?: true
  /** Another page, in which nobody can tell what a press does. */
  readonly is_frame?: true
  /** Whose page that is, where it is another site's. The page around it calls it what it likes. */
  readonly site?: string
  /** A list that sends its form as soon as somebody chooses. */
  readonly sends_form?: true
}
export interface StepAim {
  readonly url: string
  readonly on: AimedAt | null
}

/** A check whether somebody human is there, which the person can see. */
export interface ChallengeEntry {
  readonly host: string
  readonly kind: 'cloudflare' | 'recaptcha' | 'hcaptcha' | 'arkose' | 'datadome'
}

/** A page as the agent reads it. */
export interface PageAnswer {
  readonly url: string
  readonly title: string
  readonly scroll: { readonly y: number; readonly height: number; readonly viewport: number }
  readonly elements: readonly PageElement[]
  readonly text: string
  readonly truncated: boolean
  readonly challenges: readonly ChallengeEntry[]
}
