import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/english'
import type { PreviewType } from '../../../shared/document-preview'
import { DocumentPreview } from '../../../renderer/brisel/components/document-preview/DocumentPreview'

declare global {
  interface Window {
    /** Shows a file of this server. */
    show(name: string): void
  }
}

const holder = document.querySelector<HTMLElement>('#root')
const root = holder && createRoot(holder)
if (holder) holder.style.cssText = 'display:flex;height:100vh'

window.show = (name) =>
  root?.render(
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
    />,
  )
