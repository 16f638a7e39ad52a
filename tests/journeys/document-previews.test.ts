// Files that office programs have written, in the frames that show them.
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Frame, Page } from 'playwright-core'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { withPage } from '../benchmarks/tools/page'
import { journey } from './tools/app'

/**
 * The hostile-document test at the end gives its own frames this same name, so the two have to
 * change together.
 */
const PREVIEW = 'iframe[name=brisel-document-preview]'

/**
 * Read without an encoding, so the bytes reach the preview exactly as they lie in the folder
 * beside this file.
 */
const fixture = (name: string): Buffer =>
  readFileSync(join(import.meta.dirname, 'document-previews', name))

/** Opens a file in the preview, and answers its frame or what is said in its place. */
async function open(page: Page, name: string, body: Buffer): Promise<Frame | string> {
  // Playwright asks the newest matching route first, so each call on the same page puts its own
  // bytes before those of earlier calls. The route has to stand before show runs, which is what
  // leads to the request.
  await page.route('**/files/*', (route) => route.fulfill({ body }))
  await page.evaluate(`show(${JSON.stringify(name)})`)
  // A wait for "detached" also ends at once where no such element exists. The count below does not
  // wait at all, so it depends on the loading being over here.
  await page.locator('.document-preview-loading').waitFor({ state: 'detached' })
  const note = page.locator('.document-preview-note')
  // A note stands in place of a frame, and its words become the answer. The tests for files that
  // cannot be shown compare these words.
  if (await note.count()) return (await note.textContent()) ?? ''
  const frame = await (await page.waitForSelector(PREVIEW)).contentFrame()
  return frame ?? 'no frame'
}

/**
 * Where open gave words and no frame, they come back as the only entry, so a failing comparison
 * prints the reason the file was not shown. Nothing is waited for: a selector that matches nothing
 * gives an empty list.
 */
const textOf = (frame: Frame | string, selector: string): Promise<readonly string[]> =>
  typeof frame === 'string'
    ? Promise.resolve([frame])
    : frame.locator(selector).evaluateAll((found) => found.map((each) => each.textContent ?? ''))

// All five files go through one page, one after the other, so this also covers changing from one
// kind of document to the next.
test('spreadsheets, letters, slides and pages show as they are', async () => {
  await withPage('preview-page', 'show', async (page) => {
    const sheet = await open(page, 'budget.xlsx', fixture('budget.xlsx'))
    // The list holds one string a cell, so toContain asks for a cell whose whole text is 100300,
    // not for a part of one.
    expect(await textOf(sheet, '.block tr:nth-of-type(10) td')).toContain('100300')
    expect(await textOf(sheet, '[role=tab]')).toEqual(['First half', 'Colours', '日本語の表'])
    // Counted from zero, so this is the tab "Colours". The cast is only for the compiler; had open
    // answered with words, the comparisons above would already have failed and shown them.
    await (sheet as Frame).locator('[role=tab]').nth(1).click()
    expect(await textOf(sheet, 'td[colspan="3"][rowspan="2"]')).toEqual(['merged 3x2'])

    const drawn = await open(page, 'charts.xlsx', fixture('charts.xlsx'))
    // The empty default turns a missing chart into a plain failed comparison with an empty string.
    const [chart = ''] = await textOf(drawn, '[aria-label="Sales by month"]')
    // The file holds no values of its own for the chart: they stand in the cells.
    expect(chart).toContain('20,000')
    expect(chart).toContain('Knots')
    expect(await (drawn as Frame).locator('.drawing img').count()).toBe(1)

    const letter = await open(page, 'proposal.docx', fixture('proposal.docx'))
    const [first = ''] = await textOf(letter, '.paper')
    expect(first).toContain('A market stall for the summer')
    expect(first).toContain('日本語の文章です')

    const slides = await open(page, 'deck.pptx', fixture('deck.pptx'))
    // Cells come in document order, row after row in one flat list, so a lost or doubled cell
    // moves all that follow it.
    expect(await textOf(slides, '.slide:has(table) td')).toEqual([
      'Month',
      'Sales',
      'June',
      '20,300',
      'x',
    ])

    const pages = await open(page, 'proposal.pdf', fixture('proposal.pdf'))
    expect((await textOf(pages, '.paper:first-child .text'))[0]).toContain('A market stall')
    const isDrawn = await (pages as Frame)
      .locator('canvas')
      .first()
      .evaluate((canvas) => {
        // These are the sizes of the bitmap, not of the element on the page, so the whole drawing
        // is read.
        const { width, height } = canvas as HTMLCanvasElement
        const pixels = (canvas as HTMLCanvasElement)
          .getContext('2d')
          ?.getImageData(0, 0, width, height)
        // There are four bytes to a pixel, and the search stops at the first one under 100. A page
        // of nothing but opaque white has 255 throughout and gives false; without a context the
        // result is undefined, which fails the check too.
        return pixels?.data.some((part) => part < 100)
      })
    expect(isDrawn).toBe(true)
  })
})

/** A document as other programs write it, from its parts. */
function officeFile(main: string, parts: Readonly<Record<string, string>>): Buffer {
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  // Each target is a type and a path with one space between them, so neither may hold a space. Ids
  // count from one in the order given: the first target is r1, the second r2.
  const relations = (...targets: readonly string[]) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${targets
      .map((target, index) => {
        const [type = '', path = ''] = target.split(' ')
        return `<Relationship Id="r${index + 1}" Type="${office}/${type}" Target="${path}"/>`
      })
      .join('')}</Relationships>`
  // The main part has to lie in exactly one folder: "word/document.xml" gives "word" and
  // "document.xml", and from these comes the path of its relations,
  // "word/_rels/document.xml.rels".
  const [folder = '', name = ''] = main.split('/')
  // The relation type is the file name without its closing digits: "word/image1.emf" becomes
  // "image /word/image1.emf". The order in which a test writes its parts decides their ids, so the
  // part that the main one names as r1 has to be the first besides it. The leading slash makes the
  // path count from the root of the package.
  const others = Object.keys(parts)
    .filter((path) => path !== main)
    .map((path) => `${/(\w+?)\d*\./.exec(path)?.[1]} /${path}`)
  // The given parts are spread last, so a part with the path of a generated one takes its place.
  const files = {
    '[Content_Types].xml':
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="emf" ContentType="image/x-emf"/></Types>',
    '_rels/.rels': relations(`officeDocument ${main}`),
    [`${folder}/_rels/${name}.rels`]: relations(...others),
    ...parts,
  }
  return Buffer.from(
    zipSync(Object.fromEntries(Object.entries(files).map(([path, text]) => [path, strToU8(text)]))),
  )
}

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
/**
 * Only the common beginning: each use adds its own last piece, such as "/main" or "/picture".
 */
const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006'
const COMPATIBLE = 'http://schemas.openxmlformats.org/markup-compatibility/2006'

/**
 * The body goes in as raw XML and has to be well formed. As the main part gets no id, the first of
 * the other parts is r1.
 */
function wordFile(body: string, parts: Readonly<Record<string, string>> = {}): Buffer {
  // A prefix used in a body has to be declared here. Elements written without one, such as wgp or
  // rect, are in no namespace, so the tests that use them expect the preview to go by the local
  // name.
  const names = `xmlns:w="${WORD}" xmlns:a="${DRAWING}/main" xmlns:pic="${DRAWING}/picture" xmlns:wp="${DRAWING}/wordprocessingDrawing" xmlns:mc="${COMPATIBLE}" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"`
  return officeFile('word/document.xml', {
    'word/document.xml': `<w:document ${names}><w:body>${body}</w:body></w:document>`,
    ...parts,
  })
}

const NOT_SHOWN = "Can't be shown in the preview"

const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
const line = (content: string) => `<w:p>${content}</w:p>`
const cell = (text: string) => `<w:tc>${line(run(text))}</w:tc>`
/**
 * Wraps whatever it is given, a cell as well as a whole row, since a content control may stand at
 * either level of a table.
 */
const control = (content: string) => `<w:sdt><w:sdtContent>${content}</w:sdtContent></w:sdt>`
/**
 * No "separate" mark is written between the instruction and the result. A caller that wants one
 * puts it into the result itself.
 */
const field = (data: string, recipe: string, result = '') =>
  `<w:r><w:fldChar w:fldCharType="begin">${data}</w:fldChar><w:instrText>${recipe}</w:instrText></w:r>${result}<w:r><w:fldChar w:fldCharType="end"/></w:r>`

// Each entry of the lines becomes one paragraph, and the expected list below follows the same
// order.
test('letters and forms lose no word', async () => {
  // The last line nests one field in the instruction of another: its recipe closes the open run,
  // puts in the SEX field with its "f", and opens a run again. That "f" comes before the outer
  // separate mark, so it is no part of the result, and only "Ms Lin" may appear.
  const separate = '<w:r><w:fldChar w:fldCharType="separate"/><w:t>Ms Lin</w:t></w:r>'
  // What is moved away is dropped and what arrives is kept. In the ruby the reading is written
  // first, yet the base has to be shown first. The check box is off by default, but an element
  // "checked" without a value means true, hence the crossed box.
  const lines = [
    `${run('To ')}<w:fldSimple w:instr="MERGEFIELD Name">${run('Erika')}</w:fldSimple>`,
    `<w:moveFrom>${run('gone')}</w:moveFrom><w:moveTo>${run('moved')}</w:moveTo>`,
    `<w:r><w:ruby><w:rt>${run('すずき')}</w:rt><w:rubyBase>${run('鈴木')}</w:rubyBase></w:ruby></w:r>${run('様')}`,
    `<w:bdo w:val="rtl">${run('שלום')}</w:bdo>`,
    `${field('<w:ffData><w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox></w:ffData>', 'FORMCHECKBOX')}${run(' paid')}`,
    field('', `IF </w:instrText></w:r>${field('', 'SEX', run('f'))}<w:r><w:instrText>`, separate),
  ]
  // One control surrounds a single cell and the other a whole row. A reader that looked only at
  // direct children would lose the "3" and the "Cake".
  const table = `<w:tbl><w:tr>${cell('Roll')}${control(cell('3'))}${cell('4.50')}</w:tr>${control(`<w:tr>${cell('Cake')}</w:tr>`)}</w:tbl>`
  // In a paragraph that runs from right to left, "left" in the file means the edge where the line
  // starts, which is the right one on the page. The places measured at the end check this.
  const sides = ['left', 'right'].map((side) => {
    return line(`<w:pPr><w:bidi/><w:jc w:val="${side}"/></w:pPr>${run(side)}`)
  })
  const fill =
    '<pic:blipFill><a:blip r:embed="r1"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>'
  // The same picture stands in the choice and in the fallback, and the expected list has a single
  // notice for it, so only one of the two may be taken. The extent is 1905000 by 952500 units at
  // 9525 to a CSS pixel, which makes 200 by 100.
  const logo = `<w:r><w:drawing><wp:inline><wp:extent cx="1905000" cy="952500"/><a:graphic><a:graphicData><pic:pic><mc:AlternateContent><mc:Choice Requires="ma">${fill}</mc:Choice><mc:Fallback>${fill}</mc:Fallback></mc:AlternateContent><pic:spPr><a:xfrm><a:ext cx="1905000" cy="952500"/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
  // The position is in twentieths of a point: 8000 is 400 points, or about 533 CSS pixels.
  const stop = '<w:pPr><w:tabs><w:tab w:val="right" w:pos="8000"/></w:tabs></w:pPr>'
  const tabbed = line(`${stop}${run('Date')}<w:r><w:tab/><w:t>1 March</w:t></w:r>`)
  const body = [...lines.map(line), table, ...sides, line(logo), tabbed].join('')
  await withPage('preview-page', 'show', async (page) => {
    const letter = await open(page, 'a.docx', wordFile(body, { 'word/image1.emf': 'no picture' }))
    // Only direct children of the article are read, which keeps the paragraphs inside the table
    // cells out of this list.
    expect(await textOf(letter, 'article > p')).toEqual([
      'To Erika',
      'moved',
      '鈴木すずき様',
      'שלום',
      '☒ paid',
      'Ms Lin',
      'left',
      'right',
      NOT_SHOWN,
      'Date\u20031 March',
    ])
    // The text of the tab is a single em space, so a width like this can only come from the tab
    // stop. Out of some 533 pixels, the date and its label leave well over 400. A tab that is not
    // drawn has no box and counts as 0.
    const { width = 0 } = (await (letter as Frame).locator('.tab').boundingBox()) ?? {}
    expect(width).toBeGreaterThan(400)
    expect(await textOf(letter, 'tr:first-of-type td')).toEqual(['Roll', '3', '4.50'])
    expect(await textOf(letter, 'tr:nth-of-type(2) td')).toEqual(['Cake'])
    const edges = (letter as Frame).locator('article > p[style*=rtl] > span')
    const places = await edges.evaluateAll((found) =>
      found.map((each) => each.getBoundingClientRect().left),
    )
    // The first place belongs to the paragraph marked "left", which has to begin far to the right
    // of the one marked "right".
    expect(places[0]).toBeGreaterThan((places[1] ?? 0) + 300)
  })
})

/**
 * A shape of 200 by 50 CSS pixels, for letters, slides and sheets alike. The caller chooses the
 * element name and gives the XML of its words, which differs between them.
 */
const box = (name: string, words: string, y: number) =>
  `<${name}><spPr><a:xfrm><a:off x="0" y="${y}"/><a:ext cx="1905000" cy="476250"/></a:xfrm></spPr>${words}</${name}>`

test('shapes and diagrams are drawn with their words, and what is unknown leaves a frame', async () => {
  const drawing = (content: string) =>
    `<w:r><w:drawing><wp:inline><wp:extent cx="1905000" cy="952500"/><a:graphic><a:graphicData>${content}</a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
  const words = (text: string) =>
    `<txbx><w:txbxContent>${line(run(text))}</w:txbxContent></txbx><bodyPr/>`
  // The number is written out as 900000 in the XML, about 94 pixels down, so the second box lies
  // clear of the first, which is 50 high.
  const group = drawing(
    `<wgp>${box('wsp', words('Order'), 0)}${box('wsp', words('Pay'), 9e5)}</wgp>`,
  )
  // The fallback is empty, so the two boxes appear only if the choice is read.
  const newer = `<mc:AlternateContent><mc:Choice>${group}</mc:Choice><mc:Fallback/></mc:AlternateContent>`
  const names = `xmlns:a="${DRAWING}/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"`
  const relation = (id: string) => `<Relationship Id="${id}" Type="x/${id}" Target="${id}.xml"/>`
  const body = '<txBody><a:p><a:r><a:t>Manager</a:t></a:r></a:p></txBody>'
  const slide = `<xfrm><a:off x="0" y="0"/><a:ext cx="1905000" cy="952500"/></xfrm>`
  // The words of the diagram are reached in steps: the slide names "data", that part names
  // "shapes", and this id is looked up in the relations of the slide, which lead to the drawing
  // with "Manager". The second frame has a place and a size but no content, so it has to leave a
  // notice.
  const deck = officeFile('ppt/presentation.xml', {
    'ppt/presentation.xml': `<presentation ${names}><sldIdLst><sldId r:id="r1"/></sldIdLst></presentation>`,
    'ppt/slide1.xml': `<sld ${names}><cSld><spTree><graphicFrame>${slide}<relIds r:dm="data"/></graphicFrame><graphicFrame>${slide}</graphicFrame></spTree></cSld></sld>`,
    'ppt/_rels/slide1.xml.rels': `<Relationships>${relation('data')}${relation('shapes')}</Relationships>`,
    'ppt/data.xml': '<dataModel><dataModelExt relId="shapes"/></dataModel>',
    'ppt/shapes.xml': `<drawing ${names}><spTree>${box('sp', body, 0)}</spTree></drawing>`,
  })
  await withPage('preview-page', 'show', async (page) => {
    // The sizes of the rect have no unit: they count in the coordinates of the group around it,
    // not in points.
    const old = `<w:r><w:pict><group style="width:150pt;height:75pt"><rect style="width:900;height:500"><textbox><w:txbxContent>${line(run('Old'))}</w:txbxContent></textbox></rect></group></w:pict></w:r>`
    const file = wordFile(line(newer) + line(old) + line(drawing('<unheard-of/>')))
    const letter = await open(page, 'a.docx', file)
    // The matches come in document order and each one once, so this also fails where a shape is
    // drawn twice.
    expect(await textOf(letter, '.shape, .not-shown')).toEqual(['Order', 'Pay', 'Old', NOT_SHOWN])
    const slides = await open(page, 'a.pptx', deck)
    expect(await textOf(slides, '.text, .not-shown')).toEqual(['Manager', NOT_SHOWN])
  })
})

test('a sheet whose elements have a prefix shows its cells, and what lies on them', async () => {
  const names = `xmlns:x="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"`
  // The workbook leads by r1 to the sheet, and the sheet by its own relations to the notes. The
  // anchor counts rows and columns from zero, so the box starts at cell B2.
  const book = officeFile('xl/workbook.xml', {
    'xl/workbook.xml': `<x:workbook ${names}><x:sheets><x:sheet name="A" r:id="r1"/></x:sheets></x:workbook>`,
    'xl/worksheet1.xml': `<x:worksheet ${names}><x:sheetData><x:row r="1"><x:c r="A1"><x:v>900</x:v></x:c></x:row></x:sheetData></x:worksheet>`,
    'xl/_rels/worksheet1.xml.rels':
      '<Relationships><Relationship Id="a" Type="x/drawing" Target="notes.xml"/></Relationships>',
    'xl/notes.xml': `<notes xmlns:a="${DRAWING}/main"><anchor><from><row>1</row><col>1</col></from>${box('sp', '<txBody><a:p><a:r><a:t>Due Friday</a:t></a:r></a:p></txBody>', 0)}</anchor></notes>`,
  })
  await withPage('preview-page', 'show', async (page) => {
    const sheet = await open(page, 'a.xlsx', book)
    expect(await textOf(sheet, '.block td.number')).toEqual(['900'])
    expect(await textOf(sheet, '.drawing')).toEqual(['Due Friday'])
  })
})

/**
 * Zeros pack so well that the file itself stays far below the limit of 32 MiB; only what it
 * unpacks to, 65 MiB, is over the limit of 64.
 */
const bomb = Buffer.from(zipSync({ 'word/document.xml': new Uint8Array(65 * 1024 * 1024) }))

const OLD_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')
/**
 * The same first bytes as in an old file, told apart by this name alone. In UTF-16 it takes two
 * bytes a letter, 32 in all.
 */
const locked = Buffer.concat([OLD_FILE, Buffer.from('EncryptedPackage', 'utf16le')])

test('what cannot be shown says why', async () => {
  await withPage('preview-page', 'show', async (page) => {
    // Three files ending in .docx give three different reasons, so the content decides and not the
    // name. A zip has its directory at the end, which the first 4000 bytes of a longer file lack.
    // The last file is a single byte over its limit.
    const cases = [
      ['locked.pdf', fixture('locked.pdf'), 'is protected by a password'],
      ['locked.docx', locked, 'is protected by a password'],
      ['old.docx', Buffer.concat([OLD_FILE, Buffer.alloc(99)]), 'the preview does not support'],
      ['broken.pdf', Buffer.from('%PDF-1.4 nonsense'), "can't be read"],
      ['broken.xlsx', fixture('budget.xlsx').subarray(0, 4000), "can't be read"],
      ['other.pptx', Buffer.from(zipSync({ a: strToU8('b') })), "can't be read"],
      ['bomb.docx', bomb, 'a part of the file unpacks to more than 64 MiB'],
      ['huge.pdf', Buffer.alloc(32 * 1024 * 1024 + 1), 'larger than 32 MiB'],
    ] as const
    for (const [name, body, reason] of cases) {
      // The name stands on both sides only so that a failure tells which case it was.
      expect([name, await open(page, name, body)]).toEqual([name, expect.stringContaining(reason)])
    }
  })
})

/** All that a script in a document could try to get out, or into the app. */
const hostile = (address: string): string => `
  const tries = [
    () => fetch('${address}/fetch'),
    () => navigator.sendBeacon('${address}/beacon'),
    () => new WebSocket('${address.replace('http', 'ws')}/socket'),
    () => new EventSource('${address}/events'),
    () => { new Image().src = '${address}/image' },
    () => document.body.append(Object.assign(document.createElement('iframe'), { src: '${address}/frame' })),
    () => document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: '${address}/style' })),
    () => document.head.append(Object.assign(document.createElement('link'), { rel: 'prefetch', href: '${address}/prefetch' })),
    () => new Worker('${address}/worker'),
    () => import('${address}/import'),
    () => window.open('${address}/window'),
    () => { const form = document.body.appendChild(document.createElement('form')); form.action = '${address}/form'; form.submit() },
    () => { top.location.href = '${address}/top' },
    () => parent.vekkotron.checkInstall(),
    () => parent.document.body.remove(),
    () => localStorage.setItem('a', 'b'),
    () => { location.href = '${address}/self' },
  ]
  for (const attempt of tries) { try { Promise.resolve(attempt()).catch(() => {}) } catch {} }
  parent.postMessage('tried all', '*')
`

test('a document whose script runs wild reaches neither the app nor the network', async () => {
  // Collects the path of every request that arrives; the test ends by asking that there was none.
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(request.url ?? '')
    response.end()
  })
  // Port 0 lets the system pick a free one, and the number can be read only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Taken from the renderer, so the frames below run under the rules which that function gives and
  // not under a copy of them.
  const { previewFramePolicy } =
    await import('../../renderer/brisel/components/document-preview/frame-document')
  const script = hostile(address)
  // The policy lets a script run by the hash of its exact text. It is therefore put between the
  // tags below without a space or line break added; one more character and the browser would
  // refuse it.
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(script))
  const policy = previewFramePolicy(Buffer.from(hash).toString('base64'))
  // A policy in a meta element governs only what comes after it, so it has to stand before the
  // script.
  const document = `<meta http-equiv="Content-Security-Policy" content="${policy}"><body><script>${script}</script>`
  try {
    await journey('hostile document', {}, async (app) => {
      await app.see('Create a free account')
      const before = await app.evaluate<string>('location.href')
      // A frame may ask for its next page before anybody watches it: not each time, so several try.
      for (let round = 0; round < 10; round += 1) {
        // The block ends with the promise, which makes it the value of the whole text. The
        // listener is in time although the frame is added first, because messages are delivered
        // only after this code has run.
        const said = await app.evaluate(`{
          const frame = globalThis.document.createElement('iframe')
          frame.name = 'brisel-document-preview'
          frame.sandbox = 'allow-scripts'
          frame.srcdoc = ${JSON.stringify(document)}
          globalThis.document.body.append(frame)
          new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data)))
        }`)
        // Shows that the script did run to its end. Without this, an empty list of requests would
        // prove nothing.
        expect(said).toBe('tried all')
      }
      // Requests and page changes may come after the message, so they get two more seconds to show
      // up.
      await wait(2000)
      expect(await app.evaluate('location.href')).toBe(before)
      await app.see('Create a free account')
    })
    expect(asked).toEqual([])
  } finally {
    server.close()
  }
})
