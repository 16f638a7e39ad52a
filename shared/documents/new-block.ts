import type { BlockType, DocBlock, DocTable, DocText, TextType } from './document'

const ALPHABET = 'abcdefghijklmnopqrstuvwxyz0123456789'
const ID_LENGTH = 8

/** Each request for random bytes takes a while, and a paste needs thousands. */
const random = new Uint8Array(ID_LENGTH * 512)
let taken = random.length

function randomBytes(): Uint8Array {
  if (taken === random.length) {
    crypto.getRandomValues(random)
    taken = 0
  }
  taken += ID_LENGTH
  return random.subarray(taken - ID_LENGTH, taken)
}

/** `b_` begins the id of a block, `c_` of a column, `r_` of a row, `client_` of an open document. */
export const newDocId = (prefix = 'b_'): string =>
  randomBytes().reduce((id, byte) => id + ALPHABET.charAt(byte % ALPHABET.length), prefix)

function newTable(): Pick<DocTable, 'columns' | 'rows'> {
  const columns = [
    { id: newDocId('c_'), name: 'Name', kind: 'text' },
    {
      id: newDocId('c_'),
      name: 'Status',
      kind: 'status',
      options: [
        { name: 'Not started', tone: 'gray' },
        { name: 'In progress', tone: 'blue' },
        { name: 'Done', tone: 'green' },
      ],
    },
    { id: newDocId('c_'), name: 'Notes', kind: 'text' },
  ] as const
  const emptyRow = () => ({
    id: newDocId('r_'),
    cells: Object.fromEntries(columns.map(({ id }) => [id, ''])),
  })
  return { columns, rows: [emptyRow(), emptyRow(), emptyRow()] }
}

const DEFAULTS: Readonly<Record<BlockType, () => object>> = {
  paragraph: () => ({ text: '' }),
  heading: () => ({ level: 2, text: '' }),
  bullet: () => ({ text: '', indent: 0 }),
  numbered: () => ({ text: '', indent: 0 }),
  task: () => ({ text: '', indent: 0, done: false }),
  quote: () => ({ text: '' }),
  callout: () => ({ tone: 'info', text: '' }),
  code: () => ({ language: '', code: '' }),
  divider: () => ({}),
  table: newTable,
  chart: () => ({
    chart: 'bar',
    title: 'New chart',
    x: ['Q1', 'Q2', 'Q3', 'Q4'],
    series: [{ name: 'Value', values: [12, 18, 15, 24] }],
  }),
  metrics: () => ({ items: [{ label: 'Metric', value: '0' }] }),
  image: () => ({ src: '', alt: '' }),
  pending: () => ({ intent: '' }),
}

const isBlockType = (type: string): type is BlockType => Object.hasOwn(DEFAULTS, type)

type BlockOf<Type extends BlockType> = Type extends TextType
  ? DocText
  : Extract<DocBlock, { readonly type: Type }>

/** A block as a person gets it who adds one. An unknown type gives a paragraph. */
export function createBlock<Type extends BlockType>(
  type: Type,
  overrides?: Partial<BlockOf<NoInfer<Type>>>,
): BlockOf<Type>
export function createBlock(type: string, overrides?: object): DocBlock
export function createBlock(type: string, overrides: object = {}): DocBlock {
  const known = isBlockType(type) ? type : 'paragraph'
  return { id: newDocId(), type: known, ...DEFAULTS[known](), ...overrides } as DocBlock
}
