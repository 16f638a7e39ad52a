/** Lets a page without an address remember something. The build makes it before the page. */
export async function loadStorageScript(): Promise<string> {
  const [load] = Object.values(
    import.meta.glob<string>('../../../../dist/frames/storage.js', {
      query: '?raw',
      import: 'default',
    }),
  )
  if (!load) throw new Error('The script for what pages keep was not built')
  return load()
}
