/** A file taken in as text when the app is built: what runs in pages is sent to the browser so. */
declare module '*?raw' {
  const text: string
  // oxlint-disable-next-line import/no-default-export -- the build tool's own shape
  export default text
}
