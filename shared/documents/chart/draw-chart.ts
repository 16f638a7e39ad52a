import type { ChartView, Drawing } from './drawing'
import { drawRing } from './ring'
import { drawRows } from './rows'
import { drawUpright } from './upright'

/** The one place where charts are drawn: the page makes elements of it, and an export a picture. */
export function drawChart(view: ChartView): Drawing {
  if (view.kind === 'donut') return drawRing(view)
  return view.kind === 'hbar' ? drawRows(view) : drawUpright(view)
}
