import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import type { PreviewType } from '../../../shared/document-preview'
import { DocumentPreview } from '../../../renderer/brisel/components/document-preview/DocumentPreview'

declare global {
  interface Window {
    /** Shows a file of this server. */
    show(name: string): void
    /** How long the library takes to draw the first page of a PDF without any frame. */
    alone(name: string): Promise<number>
  }
}

const holder = document.querySelector<HTMLElement>('#root')
const root = holder && createRoot(holder)
if (holder) holder.style.cssText = 'display:flex;height:100vh'

/** Whoever asked for it sees it from now on, and nothing of the one before. */
window.show = (name) => flushSync(() => root?.render(<Preview name={name} />))

const Preview = ({ name }: { readonly name: string }) => (
  <DocumentPreview
    source={{
      url: `/files/${name}`,
      previewType: (name.split('.').at(-1) ?? '') as PreviewType,
      filename: name,
    }}
    fetchFile={(url, signal) => fetch(url, { signal })}
    download={() => Promise.resolve(true)}
    openInDefaultApp={() => {}}
    onLoadError={(error) => {
      throw error
    }}
  />
)

window.alone = async (name) => {
  const start = performance.now()
  const [{ getDocument }, , answer] = await Promise.all([
    import('pdfjs-dist'),
    // @ts-expect-error It has no types, and needs none: the library finds it where it looks first.
    import('pdfjs-dist/build/pdf.worker.mjs'),
    fetch(`/files/${name}`),
  ])
  const pdf = await getDocument({ data: await answer.arrayBuffer(), useWasm: false }).promise
  const page = await pdf.getPage(1)
  const canvas = document.body.appendChild(document.createElement('canvas'))
  const viewport = page.getViewport({ scale: 96 / 72 })
  Object.assign(canvas, { width: viewport.width, height: viewport.height })
  await page.render({ canvas, viewport }).promise
  canvas.remove()
  return performance.now() - start
}
