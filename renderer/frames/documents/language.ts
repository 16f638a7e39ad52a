let language = 'en'

/** Figures and names of days are written as in the app's language: 1,5 in German. */
export const shownLanguage = (): string => language

export function showIn(asked: string): void {
  language = asked
}
