/*
 * Checks that merged ranges are clipped to the row limit and keyed by row and zero-based column.
 */
import { expect, test } from 'vitest'
import { DOCUMENT_PREVIEW_LIMITS } from '../../../../shared/document-preview'
import { parseXml } from '../xml'
import { readGrid } from './grid'

test('a merged column ends where the shown rows end', () => {
  const sheet =
    '<worksheet><mergeCells><mergeCell ref="B1:B1048576"/><mergeCell ref="C2:D3"/></mergeCells></worksheet>'
  const root = parseXml(new TextEncoder().encode(sheet))
  const workbook = { sheets: [], styles: [], texts: [], isFrom1904: false, colours: new Map() }
  const { spans } = readGrid({ rows: '', root }, workbook, DOCUMENT_PREVIEW_LIMITS)
  // B1:B1048576 starts at 1:1 and shrinks to the limit, while C2:D3 lies within it and stays two
  // by two.
  expect([...spans]).toEqual([
    ['1:1', { columns: 1, rows: DOCUMENT_PREVIEW_LIMITS.maxSheetRows }],
    ['2:2', { columns: 2, rows: 2 }],
  ])
})
