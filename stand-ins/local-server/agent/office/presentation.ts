import { contentTypes, escape, HEAD, OFFICE, relations } from './parts'
import { zip } from './zip'

export interface Slide {
  readonly title: string
  /** Lines under the title. A slide without any is an opening slide. */
  readonly points: readonly string[]
}

const SPACES = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="${OFFICE}/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`
const WIDTH = 12_192_000
const HEIGHT = 6_858_000
const NOTHING =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>'

/** Slides in one wide look: a dark opening, then a title over its points. */
export const presentation = (slides: readonly Slide[]) =>
  zip({
    '[Content_Types].xml': contentTypes({
      'ppt/presentation.xml': 'presentationml.presentation.main',
      'ppt/slideMasters/slideMaster1.xml': 'presentationml.slideMaster',
      'ppt/slideLayouts/slideLayout1.xml': 'presentationml.slideLayout',
      'ppt/theme/theme1.xml': 'theme',
      ...Object.fromEntries(
        slides.map((_, index) => [`ppt/slides/slide${index + 1}.xml`, 'presentationml.slide']),
      ),
    }),
    '_rels/.rels': relations([['officeDocument', 'ppt/presentation.xml']]),
    'ppt/_rels/presentation.xml.rels': relations([
      ['slideMaster', 'slideMasters/slideMaster1.xml'],
      ...slides.map((_, index) => ['slide', `slides/slide${index + 1}.xml`] as const),
    ]),
    'ppt/presentation.xml': `${HEAD}<p:presentation ${SPACES}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst>${slides
      .map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 2}"/>`)
      .join(
        '',
      )}</p:sldIdLst><p:sldSz cx="${WIDTH}" cy="${HEIGHT}"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`,
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relations([
      ['slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['theme', '../theme/theme1.xml'],
    ]),
    'ppt/slideMasters/slideMaster1.xml': `${HEAD}<p:sldMaster ${SPACES}><p:cSld><p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${NOTHING}</p:spTree></p:cSld><p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relations([
      ['slideMaster', '../slideMasters/slideMaster1.xml'],
    ]),
    'ppt/slideLayouts/slideLayout1.xml': `${HEAD}<p:sldLayout ${SPACES} type="blank"><p:cSld name="Blank"><p:spTree>${NOTHING}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>`,
    'ppt/theme/theme1.xml': theme(),
    ...Object.fromEntries(
      slides.flatMap((slide, index) => [
        [`ppt/slides/slide${index + 1}.xml`, slideXml(slide)],
        [
          `ppt/slides/_rels/slide${index + 1}.xml.rels`,
          relations([['slideLayout', '../slideLayouts/slideLayout1.xml']]),
        ],
      ]),
    ),
  })

function slideXml({ title, points }: Slide) {
  const opening = points.length === 0
  const colours = opening
    ? { ground: '14303A', title: 'FFFFFF' }
    : { ground: 'FBFAF7', title: '14303A' }
  const left = 914_400
  const width = WIDTH - 2 * left
  const shapes = [
    box(2, 'Bar', [left, opening ? 2_500_000 : 800_000, 900_000, 70_000], '', 'E0A458'),
    box(
      3,
      'Title',
      [left, opening ? 2_700_000 : 950_000, width, 1_000_000],
      line(title, opening ? 5400 : 3600, colours.title, true),
    ),
    ...(opening
      ? []
      : [
          box(
            4,
            'Points',
            [left, 2_250_000, width, 3_600_000],
            points.map((point) => line(point, 2200, '33474E', false)).join(''),
          ),
        ]),
  ]
  return `${HEAD}<p:sld ${SPACES}><p:cSld><p:bg><p:bgPr><a:solidFill><a:srgbClr val="${colours.ground}"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${NOTHING}${shapes.join('')}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`
}

type Place = readonly [x: number, y: number, width: number, height: number]

const box = (id: number, name: string, [x, y, width, height]: Place, text: string, fill = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>${fill ? `<a:solidFill><a:srgbClr val="${fill}"/></a:solidFill>` : '<a:noFill/>'}</p:spPr><p:txBody><a:bodyPr wrap="square" lIns="0" tIns="0" rIns="0" bIns="0"/><a:lstStyle/>${text || '<a:p/>'}</p:txBody></p:sp>`

const line = (text: string, size: number, colour: string, bold: boolean) =>
  `<a:p><a:pPr><a:spcAft><a:spcPts val="1400"/></a:spcAft></a:pPr><a:r><a:rPr lang="en-GB" sz="${size}"${bold ? ' b="1"' : ''}><a:solidFill><a:srgbClr val="${colour}"/></a:solidFill></a:rPr><a:t>${escape(text)}</a:t></a:r></a:p>`

function theme() {
  const colours = Object.entries({
    dk1: '14303A',
    lt1: 'FFFFFF',
    dk2: '33474E',
    lt2: 'FBFAF7',
    accent1: '1F6F78',
    accent2: 'E0A458',
    accent3: '5D9287',
    accent4: 'B0563F',
    accent5: '7D95A1',
    accent6: '8A7F5C',
    hlink: '1F6F78',
    folHlink: '5D9287',
  }).map(([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`)
  const face = '<a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/>'
  const solid = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
  const three = (text: string) => text.repeat(3)
  return `${HEAD}<a:theme ${SPACES} name="Plain"><a:themeElements><a:clrScheme name="Plain">${colours.join('')}</a:clrScheme><a:fontScheme name="Plain"><a:majorFont>${face}</a:majorFont><a:minorFont>${face}</a:minorFont></a:fontScheme><a:fmtScheme name="Plain"><a:fillStyleLst>${three(solid)}</a:fillStyleLst><a:lnStyleLst>${three(`<a:ln w="9525">${solid}</a:ln>`)}</a:lnStyleLst><a:effectStyleLst>${three('<a:effectStyle><a:effectLst/></a:effectStyle>')}</a:effectStyleLst><a:bgFillStyleLst>${three(solid)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`
}
