/** What a tool has to say to whoever used it. */
export interface Done {
  readonly ok: boolean
  readonly text: string
}

export const yes = (text: string): Done => ({ ok: true, text })
export const no = (text: string): Done => ({ ok: false, text })
