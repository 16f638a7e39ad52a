/** Runs in a page that people write in. The build makes it before the page. */
export async function loadEditorScript(): Promise<string> {
  const [load] = Object.values(
    import.meta.glob<string>('../../../../dist/frames/editor.js', {
      query: '?raw',
      import: 'default',
    }),
  )
  if (!load) throw new Error("The editor's script was not built")
  return load()
}
