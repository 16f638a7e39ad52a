/** The files of a practice site, alike for every address that a person names. */
interface SiteFile {
  readonly name: string
  readonly content: string
}
interface SiteFolder {
  readonly name: string
  readonly items: readonly SiteItem[]
}
/** Something that has no content to copy, as a notebook. */
interface SiteOther {
  readonly name: string
  readonly other: true
}
type SiteItem = SiteFile | SiteFolder | SiteOther

const table = (...rows: readonly string[]) => `${rows.join('\n')}\n`

const DAYS = Array.from({ length: 45 }, (_, at) => ({
  name: `Day ${String(at + 1).padStart(2, '0')}.md`,
  content: `# Day ${at + 1}\n\nSold ${40 + ((at * 7) % 25)} loaves of rye.\n`,
}))

const LIBRARIES: readonly SiteFolder[] = [
  {
    name: 'Documents',
    items: [
      {
        name: 'Orders',
        items: [
          {
            name: 'Saturday lists',
            items: [
              { name: '2026-07-25.csv', content: table('who,bread,count', 'Ines,rye,2') },
              { name: '2026-08-01.csv', content: table('who,bread,count', 'Tove,spelt,1') },
            ],
          },
          { name: 'How we take orders.md', content: '# Orders\n\nUntil Thursday evening.\n' },
        ],
      },
      { name: 'Daily notes', items: DAYS },
      { name: 'Photos', items: [] },
      { name: 'Team notebook', other: true },
      { name: 'Opening hours.csv', content: table('day,from,to', 'Tuesday,7,18') },
    ],
  },
  {
    name: 'Recipes',
    items: [{ name: 'Harbour rye.md', content: '# Harbour rye\n\n- 900 g rye\n- 700 g water\n' }],
  },
]

const isFolder = (item: SiteItem): item is SiteFolder => 'items' in item

export const practiceLibraries = () => LIBRARIES.map(({ name }) => ({ id: name, name }))

const ROOT = 'root'
const PAGE = 20

/** An item's id is the way to it. */
function folderAt(library: string, id: string): SiteFolder | undefined {
  const steps = id === ROOT ? [] : id.split('/')
  return steps.reduce<SiteFolder | undefined>(
    (folder, step) => folder?.items.filter(isFolder).find(({ name }) => name === step),
    LIBRARIES.find(({ name }) => name === library),
  )
}

/** One page of a folder, or null where there is no such folder. */
export function practiceChildren(library: string, id: string, cursor: string) {
  const folder = folderAt(library, id)
  if (!folder) return null
  const from = Number(cursor) || 0
  const items = folder.items.slice(from, from + PAGE).map((item) => ({
    id: id === ROOT ? item.name : `${id}/${item.name}`,
    name: item.name,
    kind: isFolder(item) ? 'folder' : 'other' in item ? 'other' : 'file',
    ...('content' in item && { size: Buffer.byteLength(item.content) }),
  }))
  return { items, cursor: from + PAGE < folder.items.length ? String(from + PAGE) : '' }
}

/** What picked items hold, each with the path that it gets in the project. */
export function practiceFiles(
  library: string,
  ids: readonly string[],
): readonly { readonly path: string; readonly content: string }[] {
  const collect = (item: SiteItem, path: string): { path: string; content: string }[] => {
    if (isFolder(item)) return item.items.flatMap((one) => collect(one, `${path}/${one.name}`))
    return 'content' in item ? [{ path, content: item.content }] : []
  }
  return ids.flatMap((id) => {
    const [name = '', ...parents] = id.split('/').toReversed()
    const folder = folderAt(library, parents.toReversed().join('/') || ROOT)
    const item = folder?.items.find((one) => one.name === name)
    return item ? collect(item, name) : []
  })
}
