/** Data files that a renderer may ask the page for. */
export interface AssetProvider {
  readonly names: readonly string[]
  readonly load: (name: string) => Promise<Uint8Array<ArrayBuffer> | null>
}

/** Character maps and the fonts that every reader of PDF has: a frame fetches nothing by itself. */
const files = import.meta.glob<string>(
  [
    '../../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
  ],
  { query: '?url&inline', import: 'default', exhaustive: true },
)
const loaders = new Map(
  Object.entries(files).map(([path, load]) => [path.slice(path.lastIndexOf('/') + 1), load]),
)

function decode(address: string): Uint8Array<ArrayBuffer> {
  const [, content] = /^data:[^,]*;base64,(.*)$/s.exec(address) ?? []
  if (content === undefined) throw new Error('Expected a base64 data: URL.')
  return Uint8Array.from(atob(content), (character) => character.charCodeAt(0))
}

export const assetProvider = async (): Promise<AssetProvider> => ({
  names: [...loaders.keys()],
  load: async (name) => {
    const load = loaders.get(name)
    return load ? decode(await load()) : null
  },
})
