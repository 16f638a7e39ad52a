/**
 * Holds the one list of flours behind the practice sites, with a market price and a price of each
 * mill, so that their pages and saved tables agree.
 */
interface Flour {
  readonly name: string
  readonly about: string
  /** In euros a kilo: what the market paid, and what each mill asks. */
  readonly market: number
  readonly halm: number
  readonly koppel: number
}

export const FLOURS: readonly Flour[] = [
  {
    name: 'Rye flour 1150',
    about: 'For mixed breads with a soft crumb',
    market: 1.02,
    halm: 1.18,
    koppel: 1.06,
  },
  {
    name: 'Wheat flour 550',
    about: 'For rolls and light breads',
    market: 0.74,
    halm: 0.86,
    koppel: 0.88,
  },
  {
    name: 'Spelt flour 630',
    about: 'Nutty, and kind to long proofs',
    market: 1.29,
    halm: 1.43,
    koppel: 1.47,
  },
  {
    name: 'Whole rye',
    about: 'Stone-ground, for dark loaves',
    market: 0.98,
    halm: 1.12,
    koppel: 1.1,
  },
]

/**
 * Blank words match everything, since every name includes the empty text; " RYE " finds "Rye flour
 * 1150" and "Whole rye".
 */
export const floursNamed = (words: string): readonly Flour[] =>
  FLOURS.filter(({ name }) => name.toLowerCase().includes(words.trim().toLowerCase()))
