/** A text as all lists search it: who types without accents finds names that have them. */
export const foldForSearch = (text: string | null | undefined): string =>
  (text ?? '')
    .normalize('NFD')
    .replaceAll(/[\u0300-\u036F]/g, '')
    .toLowerCase()
    .trim()

export function matchesSearch(
  query: string | null | undefined,
  ...fields: readonly (string | null | undefined)[]
): boolean {
  const wanted = foldForSearch(query)
  return fields.some((field) => foldForSearch(field).includes(wanted)) || wanted === ''
}
