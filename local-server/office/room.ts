/** The room that a text takes, in digits. Letters of Chinese, Japanese and Korean are as wide as two. */
export const roomFor = (text: string): number =>
  text.length + (text.match(/[\u2E80-\u{10FFFF}]/gu)?.length ?? 0)
