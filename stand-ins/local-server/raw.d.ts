/** Files that are built in as text. */
declare module '*?raw' {
  const text: string
  // oxlint-disable-next-line import/no-default-export
  export default text
}

interface ImportMeta {
  /** Files that may not be there yet, as text. */
  glob(
    files: string,
    options: { readonly query: '?raw'; readonly import: 'default'; readonly eager: true },
  ): Readonly<Record<string, string>>
}
