import { HEAD } from './parts'
import { WORD } from './paragraph'

const ACCENT = '1F6F78'

const style = (id: string, name: string, spacing: string, font: string, more = '') =>
  `<w:style w:type="paragraph" w:styleId="${id}"${id === 'Normal' ? ' w:default="1"' : ''}><w:name w:val="${name}"/><w:pPr>${more}<w:spacing ${spacing}/></w:pPr><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>${font}</w:rPr></w:style>`

const heading = (level: number, before: number, size: number) =>
  style(
    `Heading${level}`,
    `heading ${level}`,
    `w:before="${before}" w:after="100"`,
    `<w:b/><w:color w:val="${ACCENT}"/><w:sz w:val="${size}"/>`,
    '<w:keepNext/>',
  )

/** How a text document looks. */
export const styles = `${HEAD}<w:styles ${WORD}>${[
  style('Normal', 'Normal', 'w:after="140" w:line="300" w:lineRule="auto"', '<w:sz w:val="22"/>'),
  style('Title', 'Title', 'w:after="240"', '<w:b/><w:color w:val="14303A"/><w:sz w:val="52"/>'),
  heading(1, 320, 30),
  heading(2, 260, 26),
  heading(3, 220, 23),
  style('ListParagraph', 'List Paragraph', 'w:after="70"', '<w:sz w:val="22"/>'),
  style(
    'Quote',
    'Quote',
    'w:after="140" w:line="300" w:lineRule="auto"',
    '<w:color w:val="46545C"/><w:sz w:val="22"/>',
    '<w:pBdr><w:left w:val="single" w:sz="12" w:space="10" w:color="D5DEDF"/></w:pBdr>',
  ),
  style(
    'Code',
    'Code',
    'w:after="140"',
    '<w:sz w:val="19"/>',
    '<w:shd w:val="clear" w:fill="EFF2F5"/>',
  ).replaceAll('Calibri', 'Consolas'),
  style('TableHead', 'Table Head', 'w:before="60" w:after="60"', '<w:b/><w:sz w:val="20"/>'),
  style('TableText', 'Table Text', 'w:before="60" w:after="60"', '<w:sz w:val="20"/>'),
].join('')}</w:styles>`
