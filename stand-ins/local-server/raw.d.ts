/** Files that are built in as text. */
declare module '*?raw' {
  const text: string
  // oxlint-disable-next-line import/no-default-export
  export default text
}
