/*
 * Shows a workbook in the page: the file is unpacked, the workbook's shared parts are read once,
 * and the first sheet is drawn before the others are read. The rest are read in turn only to
 * report progress and whether anything was cut. Tabs and charts go back to the same read function
 * when they need a sheet.
 */
import { unpack, type Parts } from '../archive'
import { nextTurn, servePreview, type PreviewHost } from '../connection'
import { addStyles } from '../styles'
import { CellLooks } from './cell-looks'
import { readDrawings, valuesIn, type DrawingSource } from './drawings'
import { readGrid, type Grid } from './grid'
import shapesCss from '../pptx/shapes.css?inline'
import css from './sheet.css?inline'
import { drawTable } from './table'
import { drawTabs } from './tabs'
import { readSheetMarkup, readWorkbook } from './workbook'

servePreview('xlsx', async (file, host) => {
  const parts = await unpack(file, host.limits, (unpacked) => host.progress(unpacked, null))
  return showWorkbook(parts, host)
})

async function showWorkbook(parts: Parts, host: PreviewHost) {
  const { limits } = host
  const workbook = readWorkbook(parts, limits)
  const sheets = workbook.sheets.slice(0, limits.maxSheets)
  // Cells have classes of the same names.
  addStyles(`${css}.loose{${shapesCss}}`)
  const view = document.createElement('main')
  view.tabIndex = 0
  document.body.append(view)
  const looks = new CellLooks()

  // Nothing is kept between calls, so a tab or a chart's range parses its sheet anew.
  const read = (path: string) =>
    readGrid(readSheetMarkup(parts.get(path) ?? new Uint8Array()), workbook, limits)
  const drawings: DrawingSource = {
    parts,
    colours: workbook.colours,
    maxPicturePixels: limits.maxPicturePixels,
    readRange(name, from, to) {
      // Only sheets within the limit are found by name; others give a chart no values.
      const path = sheets.find((sheet) => sheet.name === name)?.path
      return path ? valuesIn(read(path), from, to) : []
    },
  }
  let shown = ''
  /** Draws what can be seen, then goes on until the sheet is whole or another one is asked for. */
  const show = (path: string, grid: Grid) => {
    shown = path
    view.scrollTo(0, 0)
    const rest = drawTable(grid, readDrawings(path, drawings), looks, view)
    rest.next()
    // The first step has already run, so something shows before this begins. Asking for another
    // sheet changes shown, which stops this loop at its next check.
    void host.draw(async () => {
      while (shown === path && !rest.next().done) await nextTurn()
    })
  }
  if (sheets.length > 1) {
    document.body.append(drawTabs(sheets, view, (path) => show(path, read(path))))
  }
  let isCut = sheets.length < workbook.sheets.length
  for (const [index, { path }] of sheets.entries()) {
    const grid = read(path)
    if (index === 0) show(path, grid)
    isCut ||= grid.isCut
    host.progress(index + 1, sheets.length)
  }
  return { units: sheets.length, truncated: isCut }
}
