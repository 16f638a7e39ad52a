/** As people order names: "Entry 2" before "Entry 10". One for all: making one costs more than a comparison. */
export const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true })
