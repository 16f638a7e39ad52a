/** Joins the lines of a text. Each gap is read once: what comes from elsewhere may hold an endless one. */
export const asLine = (text: string): string =>
  text.trim().replaceAll(/\s+/g, (gap) => (gap.includes('\n') ? ' ' : gap))
