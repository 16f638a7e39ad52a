/** Parts of the page that need a platform are on everywhere but in the web build, which opts in. */
export const platformUiEnabled = (target: string, value: unknown): boolean =>
  target !== 'web' || value === 'true'
