import { HEAD } from './parts'
import { WORD } from './paragraph'

/** As in slides: letters that each system has, or a twin of the same widths. */
const SERIF = 'Times New Roman'
const INK = '1D2B45'

const style = (id: string, name: string, spacing: string, font: string, more = '') =>
  `<w:style w:type="paragraph" w:styleId="${id}"${id === 'Normal' ? ' w:default="1"' : ''}><w:name w:val="${name}"/><w:pPr>${more}<w:spacing ${spacing}/>${id === 'ListParagraph' ? '<w:contextualSpacing/>' : ''}</w:pPr><w:rPr><w:rFonts w:ascii="Arial" w:hAnsi="Arial" w:cs="Arial"/>${font}</w:rPr></w:style>`

const inSerif = (xml: string) => xml.replaceAll('Arial', SERIF)

const heading = (level: number, before: number, size: number) =>
  inSerif(
    style(
      `Heading${level}`,
      `heading ${level}`,
      `w:before="${before}" w:after="100"`,
      `<w:color w:val="${INK}"/><w:sz w:val="${size}"/>`,
      '<w:keepNext/>',
    ),
  )

/** Arabic and Hebrew letters have a size of their own. */
const forAllScripts = (xml: string) =>
  xml.replaceAll(/<w:sz w:val="(\d+)"\/>/g, '$&<w:szCs w:val="$1"/>')

/** How a text document looks. */
export const styles = forAllScripts(
  `${HEAD}<w:styles ${WORD}>${[
    style('Normal', 'Normal', 'w:after="140" w:line="312" w:lineRule="auto"', '<w:sz w:val="21"/>'),
    inSerif(
      style(
        'Title',
        'Title',
        'w:after="260" w:line="216" w:lineRule="auto"',
        `<w:color w:val="${INK}"/><w:spacing w:val="-14"/><w:sz w:val="72"/>`,
      ),
    ),
    heading(1, 400, 36),
    heading(2, 320, 29),
    heading(3, 240, 25),
    style(
      'ListParagraph',
      'List Paragraph',
      'w:after="140" w:line="312" w:lineRule="auto"',
      '<w:sz w:val="21"/>',
    ),
    style(
      'Quote',
      'Quote',
      'w:after="140" w:line="300" w:lineRule="auto"',
      '<w:color w:val="6A5F5A"/><w:sz w:val="21"/>',
      '<w:pBdr><w:left w:val="single" w:sz="12" w:space="10" w:color="E2CDA8"/></w:pBdr>',
    ),
    style(
      'Code',
      'Code',
      'w:after="140"',
      '<w:sz w:val="19"/>',
      '<w:shd w:val="clear" w:fill="EFF2F5"/>',
    ).replaceAll('Arial', 'Consolas'),
    style(
      'TableHead',
      'Table Head',
      'w:before="80" w:after="80"',
      '<w:color w:val="6A5F5A"/><w:sz w:val="18"/>',
    ),
    style(
      'Rule',
      'Rule',
      'w:after="260" w:line="120" w:lineRule="exact"',
      '',
      '<w:pBdr><w:bottom w:val="single" w:sz="4" w:space="0" w:color="D9D4CC"/></w:pBdr>',
    ),
    style('TableText', 'Table Text', 'w:before="80" w:after="80"', '<w:sz w:val="20"/>'),
  ].join('')}</w:styles>`,
)
