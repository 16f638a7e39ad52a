/** Small letters and digits, to tell things apart that are made in the same moment. */
export const randomText = (length: number): string =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')
