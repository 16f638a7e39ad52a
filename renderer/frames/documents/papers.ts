import css from './papers.css?inline'
import { addStyles } from './styles'

/** Where pages or slides lie. It scrolls with the keyboard, too. */
export function layGround(more: string): HTMLElement {
  addStyles(css + more)
  const ground = document.createElement('main')
  ground.tabIndex = 0
  document.body.append(ground)
  return ground
}

/** A page, as wide as it is on paper where there is room for that. */
export function layPaper(number: number, width: number, height: number): HTMLElement {
  const paper = document.createElement('article')
  paper.className = 'paper'
  paper.dataset['number'] = String(number)
  resizePaper(paper, width, height)
  return paper
}

export function resizePaper({ style }: HTMLElement, width: number, height: number): void {
  style.setProperty('--width', `${Math.round(width)}px`)
  style.setProperty('--ratio', `${width} / ${height}`)
}
