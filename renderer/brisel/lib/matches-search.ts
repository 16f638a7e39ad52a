/** Who types without accents finds names that have them. */
const normalizeForSearch = (text: string | null | undefined): string =>
  (text ?? '')
    .normalize('NFD')
    .replaceAll(/[\u0300-\u036F]/g, '')
    .toLowerCase()
    .trim()

export function matchesSearch(
  query: string | null | undefined,
  ...fields: readonly (string | null | undefined)[]
): boolean {
  const wanted = normalizeForSearch(query)
  return fields.some((field) => normalizeForSearch(field).includes(wanted)) || wanted === ''
}
