import { contentTypes, escape, HEAD, relations } from './parts'
import { zip } from './zip'

export type Block =
  | { readonly kind: 'title' | 'heading' | 'text' | 'point'; readonly text: string }
  | { readonly kind: 'table'; readonly rows: readonly (readonly string[])[] }

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const ACCENT = '1F6F78'

/** A text document with headings, paragraphs, points and tables. */
export const textDocument = (blocks: readonly Block[]) =>
  zip({
    '[Content_Types].xml': contentTypes({
      'word/document.xml': 'wordprocessingml.document.main',
      'word/styles.xml': 'wordprocessingml.styles',
    }),
    '_rels/.rels': relations([['officeDocument', 'word/document.xml']]),
    'word/_rels/document.xml.rels': relations([['styles', 'styles.xml']]),
    'word/styles.xml': styles,
    'word/document.xml': `${HEAD}<w:document ${WORD}><w:body>${blocks.map(blockXml).join('')}<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1304" w:right="1304" w:bottom="1304" w:left="1304" w:header="708" w:footer="708" w:gutter="0"/></w:sectPr></w:body></w:document>`,
  })

const STYLE_OF = { title: 'Title', heading: 'Heading1', text: 'Normal', point: 'ListBullet' }

function blockXml(block: Block): string {
  if (block.kind !== 'table') {
    const text = block.kind === 'point' ? `•\u2002${block.text}` : block.text
    return paragraph(text, STYLE_OF[block.kind])
  }
  const edge = (name: string) => `<w:${name} w:val="single" w:sz="4" w:color="D5DEDF"/>`
  const borders = ['top', 'bottom', 'insideH'].map(edge).join('')
  const hasFigures = (column: number) => /^[\d.,]+$/.test(block.rows.at(-1)?.[column] ?? '')
  const cell = (text: string, column: number, isHead: boolean) =>
    `<w:tc><w:tcPr><w:tcW w:w="0" w:type="auto"/>${isHead ? '<w:shd w:val="clear" w:fill="E8F1F2"/>' : ''}</w:tcPr>${paragraph(text, isHead ? 'TableHead' : 'TableText', hasFigures(column) ? '<w:jc w:val="right"/>' : '')}</w:tc>`
  const rows = block.rows.map(
    (row, index) =>
      `<w:tr>${row.map((text, column) => cell(text, column, index === 0)).join('')}</w:tr>`,
  )
  const columns = (block.rows[0] ?? []).map(() => '<w:gridCol w:w="3000"/>').join('')
  return `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${borders}</w:tblBorders></w:tblPr><w:tblGrid>${columns}</w:tblGrid>${rows.join('')}</w:tbl>${paragraph('', 'Normal')}`
}

const paragraph = (text: string, style: string, aligned = '') =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/>${aligned}</w:pPr><w:r><w:t xml:space="preserve">${escape(text)}</w:t></w:r></w:p>`

const style = (id: string, name: string, spacing: string, font: string, indent = '') =>
  `<w:style w:type="paragraph" w:styleId="${id}"${id === 'Normal' ? ' w:default="1"' : ''}><w:name w:val="${name}"/><w:pPr><w:spacing ${spacing}/>${indent}</w:pPr><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>${font}</w:rPr></w:style>`

const styles = `${HEAD}<w:styles ${WORD}>${[
  style('Normal', 'Normal', 'w:after="140" w:line="300" w:lineRule="auto"', '<w:sz w:val="22"/>'),
  style('Title', 'Title', 'w:after="240"', '<w:b/><w:color w:val="14303A"/><w:sz w:val="52"/>'),
  style(
    'Heading1',
    'heading 1',
    'w:before="320" w:after="100"',
    `<w:b/><w:color w:val="${ACCENT}"/><w:sz w:val="30"/>`,
  ),
  style(
    'ListBullet',
    'List Bullet',
    'w:after="70"',
    '<w:sz w:val="22"/>',
    '<w:ind w:left="420" w:hanging="240"/>',
  ),
  style('TableHead', 'Table Head', 'w:before="60" w:after="60"', '<w:b/><w:sz w:val="20"/>'),
  style('TableText', 'Table Text', 'w:before="60" w:after="60"', '<w:sz w:val="20"/>'),
].join('')}</w:styles>`
