import { copyTextToClipboard } from './clipboard'

/**
 * Copies what is still being made. Safari lets a page copy only at the press itself, so the clipboard gets the
 * promise at once. Answers whether it got there.
 */
export async function copyOnceMade(type: string, content: Promise<Blob>): Promise<boolean> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ [type]: content })])
    return true
  } catch {
    return false
  }
}

export async function copyTextOnceMade(text: Promise<string>): Promise<boolean> {
  const type = 'text/plain'
  const content = text.then((words) => new Blob([words], { type }))
  return (await copyOnceMade(type, content)) || copyTextToClipboard(await text)
}
