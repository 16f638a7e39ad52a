/*
 * Builds a long spreadsheet and a long PDF in memory, hands them to the preview page through
 * routes, and measures two things: how long the first page of the PDF takes beside its library
 * alone, and how often scrolling meets something not drawn yet. Each timing gets a browser context
 * of its own, while the two scrolls share one page, one after the other. The code that measures is
 * passed as text, because it runs in the page or in the frame of the preview and not in Node.
 */
import { strToU8, zipSync } from 'fflate'
import type { Browser, Frame, Page } from 'playwright-core'
import { type Measured, withPage } from './tools/page'
import { valueAt } from './tools/tasks'

const ROWS = 2000
const PAGES = 200
/** How far a quick hand turns the wheel between two frames of the window. */
const STEP = 240

/**
 * Columns count from 0 and rows from 1: column 2 in row 3 becomes cell C3 with the value 9.5. No
 * cell is left empty, so an empty one on screen has not been drawn.
 */
const cell = (column: number, row: number): string =>
  `<c r="${'ABCDEFGH'[column]}${row}"><v>${row * (column + 1)}.5</v></c>`

function longSheet(): Buffer {
  const rows = Array.from({ length: ROWS }, (_, index) => {
    const cells = Array.from({ length: 8 }, (_cell, column) => cell(column, index + 1))
    return `<row r="${index + 1}">${cells.join('')}</row>`
  })
  const office = 'http://schemas.openxmlformats.org'
  // Each relationship part holds a single entry, so both can use the id r1. The workbook finds its
  // sheet by that id.
  const relation = (kind: string, target: string) =>
    `<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="r1" Type="${office}/officeDocument/2006/relationships/${kind}" Target="${target}"/></Relationships>`
  const main = `xmlns="${office}/spreadsheetml/2006/main"`
  const files = {
    '_rels/.rels': relation('officeDocument', 'xl/workbook.xml'),
    'xl/workbook.xml': `<workbook ${main} xmlns:r="${office}/officeDocument/2006/relationships"><sheets><sheet name="All" r:id="r1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relation('worksheet', 'sheet.xml'),
    'xl/sheet.xml': `<worksheet ${main}><sheetData>${rows.join('')}</sheetData></worksheet>`,
  }
  return Buffer.from(
    zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)]))),
  )
}

/** A file of pages full of words, written by hand. */
function longPdf(): Buffer {
  // An object's number is its place in this list plus one: catalog 1, page tree 2, font 3. After
  // them each page takes two numbers, so the second page is object 6 and its content object 7.
  // Another object put in front would shift the references written below.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${PAGES} /Kids [${Array.from({ length: PAGES }, (_, at) => `${4 + at * 2} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>',
  ]
  for (let page = 0; page < PAGES; page += 1) {
    // The first line stands at height 770 and each further one 15 lower, so the 45th is at 770 -
    // 44 * 15 = 110, still on the page.
    const lines = Array.from({ length: 45 }, (_, line) => {
      return `(Line ${line} of page ${page + 1}: the market office decides on stalls by the end of March.) Tj T*`
    })
    const text = `BT /F1 11 Tf 72 770 Td 15 TL ${lines.join('\n')} ET`
    objects.push(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${5 + page * 2} 0 R >>`,
      `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    )
  }
  let file = '%PDF-1.4\n'
  const offsets = objects.map((object, index) => {
    // Characters can be counted as bytes, because the text is plain ASCII and is written as
    // latin1.
    const offset = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    // Each entry of the table must be exactly 20 bytes long, with the space before the line break.
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  // The table also counts the free object 0: 3 + 2 * 200 objects make 404 entries.
  const count = objects.length + 1
  // file.length is read before the text is appended, so it is the place where xref begins, as
  // startxref needs it.
  file += `xref\n0 ${count}\n0000000000 65535 f \n${offsets.join('')}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF`
  return Buffer.from(file, 'latin1')
}

/** How long it takes from the file until something of it is drawn. */
async function open(page: Page, name: string): Promise<{ frame: Frame; ms: number }> {
  // The clock runs in the page, so the way between Node and the browser is not counted. The title
  // must contain the name, or the frame of the file shown before could pass for the new one.
  const ms = await page.evaluate<number>(`new Promise((resolve) => {
    const start = performance.now()
    show('${name}')
    const look = () => {
      const isThere = document.querySelector('iframe[title*="${name}"]')
      if (isThere && !document.querySelector('.document-preview-loading')) resolve(performance.now() - start)
      else requestAnimationFrame(look)
    }
    look()
  })`)
  const frame = await (await page.waitForSelector('iframe')).contentFrame()
  if (!frame) throw new Error('There is no frame')
  return { frame, ms }
}

/** The part of the frames in which something in view was not drawn yet, on the way to the end. */
const blanksOf = (frame: Frame, isBlank: string): Promise<number> =>
  frame.evaluate<number>(`new Promise((resolve) => {
    const ground = document.querySelector('main')
    const isBlank = ${isBlank}
    let frames = 0, blanks = 0
    const step = () => {
      frames += 1
      if (isBlank(ground.getBoundingClientRect())) blanks += 1
      const before = ground.scrollTop
      ground.scrollBy(0, ${STEP})
      if (ground.scrollTop === before) resolve(blanks / frames)
      else requestAnimationFrame(() => setTimeout(step))
    }
    // People look before they scroll.
    setTimeout(step, 500)
  })`)

/**
 * Text of a function that blanksOf calls with the box of main. It looks at three heights, which
 * are 40, 400 and 760 in a box from 0 to 800. A spot without a cell, or with a cell without text,
 * makes the whole frame count as blank.
 */
const BLANK_ROW = `({ top, bottom }) => [top + 40, (top + bottom) / 2, bottom - 40]
  .some((y) => !document.elementFromPoint(200, y)?.closest('td')?.textContent)`

/**
 * A page counts as soon as any part of it is in view. One without a canvas or an image makes the
 * frame blank.
 */
const BLANK_PAGE = `({ top, bottom }) => [...document.querySelectorAll('.paper')].some((paper) => {
  const box = paper.getBoundingClientRect()
  return box.bottom > top && box.top < bottom && !paper.querySelector('canvas, img')
})`

const ROUNDS = 7
/**
 * Built once, when the module loads, so no timing includes it.
 */
const files = new Map([
  ['long.xlsx', longSheet()],
  ['long.pdf', longPdf()],
])
/**
 * The last part of the path picks the file. A route holds for one page only, so each new page
 * needs this call before it asks for a file.
 */
const serve = (page: Page): Promise<unknown> =>
  page.route('**/files/*', (route) =>
    route.fulfill({ body: files.get(route.request().url().split('/').at(-1) ?? '') }),
  )

/** In a browser that has loaded nothing yet. */
async function afresh(
  browser: Browser,
  address: string,
  measure: (page: Page) => Promise<number>,
): Promise<number> {
  // A new context starts with an empty cache, so both sides of a comparison load the library
  // again.
  const context = await browser.newContext({ viewport: { width: 1000, height: 800 } })
  const page = await context.newPage()
  await serve(page)
  await page.goto(address)
  // The script of the page sets this function, so the page is ready for calls once it exists.
  await page.waitForFunction('window.alone')
  const time = await measure(page)
  await context.close()
  return time
}

export async function run(): Promise<readonly Measured[]> {
  return withPage('preview-page', 'alone', async (page, browser) => {
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      const alone = await afresh(browser, page.url(), (fresh) =>
        fresh.evaluate<number>(`alone('long.pdf')`),
      )
      const framed = await afresh(browser, page.url(), async (fresh) => {
        return (await open(fresh, 'long.pdf')).ms
      })
      // Both times of a ratio come from the same round, so a machine that slows down later weighs
      // on both alike.
      ratios.push(framed / alone)
    }
    // The contexts above had routes of their own; this page has none until now.
    await serve(page)
    const pages = await blanksOf((await open(page, 'long.pdf')).frame, BLANK_PAGE)
    const rows = await blanksOf((await open(page, 'long.xlsx')).frame, BLANK_ROW)
    // With a limit of 0, a single blank frame on the way is too many.
    return [
      { name: `frames without all rows, through a sheet of ${ROWS}`, ratio: rows, atMost: 0 },
      { name: `frames with an empty page, through a PDF of ${PAGES}`, ratio: pages, atMost: 0 },
      {
        name: "a PDF's first page, beside its library alone",
        ratio: valueAt(0.5, ratios),
        atMost: 2,
      },
    ]
  })
}
