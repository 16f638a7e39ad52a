import { builtScript } from '../../node/frame-scripts'

/** Goes into every previewed page, ahead of the page's own scripts. */
export const PREVIEW_SCRIPT = builtScript(
  import.meta.glob('../../dist/frames/preview.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)

/** Goes into a page that people may comment on. */
export const COMMENT_LAYER = builtScript(
  import.meta.glob('../../dist/frames/comments.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)
