/** Files that are built in as text. */
declare module '*?raw' {
  const text: string
  // oxlint-disable-next-line import/no-default-export
  export default text
}

/** Pictures that are built in as addresses with the data in them. */
declare module '*.png?inline' {
  const address: string
  // oxlint-disable-next-line import/no-default-export
  export default address
}

/** Sounds, in the same way. */
declare module '*.wav?inline' {
  const address: string
  // oxlint-disable-next-line import/no-default-export
  export default address
}

interface ImportMeta {
  /** Files that may not be there yet, as text. */
  glob(
    files: string,
    options: { readonly query: '?raw'; readonly import: 'default'; readonly eager: true },
  ): Readonly<Record<string, string>>
}
