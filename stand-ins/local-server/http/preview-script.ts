/**
 * Goes into every previewed page, ahead of the page's own scripts. The build makes it before this
 * server.
 */
const [script = ''] = Object.values(
  import.meta.glob('../../../dist/frames/preview.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)

export const PREVIEW_SCRIPT = script
