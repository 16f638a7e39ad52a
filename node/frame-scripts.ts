/**
 * Scripts that the build makes before the programs that put them into pages. They take no line there, so
 * that errors tell the page's own: a built script breaks lines only within its texts.
 */
export const builtScript = (files: Readonly<Record<string, string>>): string =>
  Object.values(files)[0]?.trim().replaceAll('\n', '\\n') ?? ''

/** Lets a page remember something in a frame that has no place for it. */
export const STORAGE_SCRIPT = builtScript(
  import.meta.glob('../dist/frames/storage.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)

/** What can run scripts never shares an origin with what serves it, wherever it is opened. */
export const PAGE_APART = 'sandbox allow-scripts allow-popups allow-forms allow-modals'
