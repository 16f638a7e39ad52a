/**
 * Scripts that the build makes before this server. They take no line in the page, whose errors tell
 * their own: a built script breaks lines only within its texts.
 */
const built = (files: Readonly<Record<string, string>>): string =>
  Object.values(files)[0]?.trim().replaceAll('\n', '\\n') ?? ''

/** Goes into every previewed page, ahead of the page's own scripts. */
export const PREVIEW_SCRIPT = built(
  import.meta.glob('../../dist/frames/preview.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)

/** Goes into a page that people may comment on. */
export const COMMENT_LAYER = built(
  import.meta.glob('../../dist/frames/comments.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)
