/** Reads and compares pages aside, where a long one keeps nobody waiting. */
import { prepareEditableDocument } from '../../lib/artifacts/html-visual-editor-document'
import { lineDiff } from '../../lib/artifacts/line-diff'
import { comparePages } from '../../lib/artifacts/page-comparison'

/** Runs in a page that people write in. The build makes it before this page. */
const [editorScript = ''] = Object.values(
  import.meta.glob<string>('../../../../dist/frames/editor.js', {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
)

const work = {
  comparePages,
  lineDiff,
  prepareEditableDocument: (html: string, token: string) =>
    prepareEditableDocument(html, { baseUrl: '', token, script: editorScript }),
} as const

export type PageWork = typeof work

interface Call {
  readonly id: number
  readonly name: keyof PageWork
  readonly args: readonly unknown[]
}

addEventListener('message', ({ data }: MessageEvent<Call>) => {
  const { id, name, args } = data
  const run = work[name] as (...all: readonly unknown[]) => unknown
  const answer = (body: object) => postMessage({ id, ...body })
  try {
    answer({ result: run(...args) })
  } catch (error) {
    answer({ error: String(error) })
  }
})
