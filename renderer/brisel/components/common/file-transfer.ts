/** The files that a drop or a paste brings. */

/** Some programs give a file twice. Two of one name from different folders seldom have one size. */
const withoutRepeats = (files: readonly File[]): readonly File[] =>
  files.filter((file, index) => {
    const isSame = ({ name, size }: File) => name === file.name && size === file.size
    return index === files.findIndex(isSame)
  })

const filesOf = (items: Iterable<DataTransferItem>): readonly File[] =>
  [...items].flatMap((item) => {
    // A folder comes as a file, too, but cannot be read as one.
    const isFolder = item.webkitGetAsEntry?.()?.isDirectory
    const file = item.kind === 'file' && !isFolder ? item.getAsFile() : null
    return file ? [file] : []
  })

export interface FileTransfer {
  readonly items?: Iterable<DataTransferItem> & { readonly length: number }
  readonly files?: Iterable<File>
  getData?(type: string): string
}

const transferred = ({ items, files }: FileTransfer): readonly File[] =>
  items && items.length > 0 ? filesOf(items) : [...(files ?? [])]

export const filesFromDrop = ({ dataTransfer }: { dataTransfer: FileTransfer }): readonly File[] =>
  withoutRepeats(transferred(dataTransfer))

/** A picture that was copied, and not a file. */
const isNameless = ({ name, type }: File): boolean =>
  type.startsWith('image/') && (name.trim() === '' || /^image\.[a-z\d]{2,5}$/i.test(name))

const hasWords = (html: string): boolean =>
  new DOMParser().parseFromString(html, 'text/html').body.textContent.trim() !== ''

export function filesFromClipboard(data: FileTransfer): readonly File[] {
  const fromItems = filesOf(data.items ?? [])
  const files = fromItems.length > 0 ? fromItems : [...(data.files ?? [])]
  // Spreadsheets add a picture of the cells that were copied. People want what is in them.
  const arePictures = files.length > 0 && files.every(isNameless)
  if (arePictures && hasWords(data.getData?.('text/html') ?? '')) return []
  return withoutRepeats(files)
}

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/bmp': '.bmp',
  'image/avif': '.avif',
  'image/tiff': '.tiff',
}

/** Pasted images all have the same name: each gets one that tells it from the others. */
export const renameClipboardImages = (files: readonly File[]): readonly File[] =>
  files.map((file) => {
    const { name, type, lastModified } = file
    if (!isNameless(file)) return file
    const [random = 0] = crypto.getRandomValues(new Uint32Array(1))
    const unique = `${Math.floor(Date.now() / 1000)}_${random.toString(16).padStart(8, '0')}`
    const extension = EXTENSIONS[type] ?? /.\.[^.]*$/.exec(name)?.[0].slice(1) ?? ''
    return new File([file], `clipboard_${unique}${extension}`, { type, lastModified })
  })
