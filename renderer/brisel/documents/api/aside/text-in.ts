/** A long text costs the page less as the bytes that came. */
export type Text = string | ArrayBuffer

export const textIn = (text: Text): string =>
  typeof text === 'string' ? text : new TextDecoder().decode(text)
