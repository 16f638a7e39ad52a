/** Reads and compares pages aside, where a long one keeps nobody waiting. */
import { prepareEditableDocument } from '../../lib/artifacts/html-visual-editor-document'
import { lineDiff } from '../../lib/artifacts/line-diff'
import { comparePages } from '../../lib/artifacts/page-comparison'

const work = { comparePages, lineDiff, prepareEditableDocument } as const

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
