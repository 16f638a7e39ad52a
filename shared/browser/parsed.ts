/** What reading a value from outside came to. A refusal says why, in words for the agent. */
export type Parsed<T> =
  | { readonly ok: true; readonly value: T }
  | { readonly ok: false; readonly message: string }

export const accepted = <T>(value: T): { readonly ok: true; readonly value: T } => ({
  ok: true,
  value,
})
export const refused = (message: string): { readonly ok: false; readonly message: string } => ({
  ok: false,
  message,
})

export const NOT_AN_OBJECT = refused('body must be a JSON object')
export const NOT_AN_ADDRESS = refused('url must be an http or https address')
