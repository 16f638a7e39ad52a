import { asLine } from '../../../lib/as-line'
import { renderInline } from '../text/inline'
import { isCopiedCode, readPastedHtml } from './from-html'
import { withPlainNames } from './plain-names'

export interface PastedText {
  /** For the server, which makes blocks of it. */
  readonly markdown: string
  /** Puts it at the caret of the focused field. */
  readonly insert: (field: { readonly plain: boolean; readonly singleLine: boolean }) => void
}

/** What a paste comes to: the words, and of their looks what a document has itself. */
export function readPaste(clipboard: DataTransfer): PastedText {
  const plainText = clipboard.getData('text/plain').replaceAll(/\r\n?/g, '\n')
  const html = clipboard.getData('text/html')
  const page = html !== '' && !isCopiedCode(html) ? readPastedHtml(html) : null
  return {
    markdown: page?.markdown || withPlainNames(plainText),
    insert({ plain, singleLine }) {
      const inline = plain || singleLine ? null : page?.inline
      // The markup is the editor's own, made from the text: nothing of the page's gets in.
      if (inline) document.execCommand('insertHTML', false, renderInline(inline))
      else document.execCommand('insertText', false, singleLine ? asLine(plainText) : plainText)
    },
  }
}
