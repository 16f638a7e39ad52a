import type { Question } from '../agent'

/** A scene, as it is offered to somebody who has asked for something of its kind. */
interface Offer {
  readonly scene: string
  /** What the person says by pressing it. */
  readonly label: string
  readonly detail: string
  /** How people name such a thing in the languages of the app. */
  readonly named: RegExp
}

const OFFERS: readonly Offer[] = [
  {
    scene: 'research',
    label: 'Show me some research',
    detail: 'Flour prices, with the source of each figure',
    named:
      /\b(?:research|compare|estimate|find out|work out|choose)\b|recherch|investiga|ricerca|pesquis|リサーチ|調査|조사|研究/,
  },
  {
    scene: 'page',
    label: 'Show me a web page',
    detail: 'A bakery’s, with its bread and opening hours',
    named:
      /website|(?<!one-)\bpages?\b|\bsite\b|\bblog\b|\bonline store\b|webseite|sitio|página|pagina|サイト|ページ|웹사이트|网站|网页/,
  },
  {
    scene: 'spreadsheet',
    label: 'Show me a spreadsheet',
    detail: 'Half a year’s budget, with formulas',
    named:
      /spreadsheet|\btables?\b|\blist\b|\bbudget|\bexcel\b|tabelle|hoja de cálculo|tabla|feuille de calcul|tableau|foglio|tabella|planilha|tabela|シート|表計算|스프레드시트|表格/,
  },
  {
    scene: 'document',
    label: 'Show me a document',
    detail: 'A proposal on one page',
    named:
      /\bdocument|\breports?\b|\bletter\b|\be-?mails?\b|\bproposal\b|\bbrief\b|\bguide\b|dokument|bericht|informe|rapport|relazione|relatório|文書|レポート|문서|보고서|文档|报告/,
  },
  {
    scene: 'slides',
    label: 'Show me a presentation',
    detail: 'Four slides about a market stall',
    named:
      /\bslides?\b|\bdeck\b|presenta|présentation|präsentation|\bfolien|diapositi|apresenta|スライド|プレゼン|슬라이드|프레젠테이션|幻灯片|演示/,
  },
  {
    scene: 'chart',
    label: 'Show me charts',
    detail: 'A year’s sales, and what they are made of',
    named:
      /\bcharts?\b|heatmap|\bfigures\b|\bgraphs?\b|visuali[sz]|grafik|gráfico|graphique|grafico|可視化|グラフ|시각화|차트|可视化|图表/,
  },
  {
    scene: 'diagram',
    label: 'Show me a diagram',
    detail: 'The way of an order through the bakery',
    named: /diagram|\btimeline\b|\bdraw\b|図|다이어그램|流程图/,
  },
  {
    scene: 'app',
    label: 'Show me an app',
    detail: 'A calculator for dough that you can use at once',
    named: /\bapps?\b|\btool\b|\btracker\b|\bgenerator\b|calculator|アプリ|앱|应用/,
  },
  {
    scene: 'game',
    label: 'Show me a game',
    detail: 'Snake, with the arrow keys or a finger',
    named:
      /\bgames?\b|\bspiele?\b|\bjuegos?\b|\bjeux?\b|\bgioc(?:o|hi)\b|\bjogos?\b|ゲーム|게임|游戏/,
  },
  {
    scene: 'notes',
    label: 'Show me a checklist',
    detail: 'What a bakery does before it opens',
    named: /checklist|\baction items\b|\bto-do\b|checkliste|lista de control|チェックリスト|清单/,
  },
  {
    scene: 'picture',
    label: 'Show me a picture',
    detail: 'A poster for a market stall',
    named:
      /\bpicture\b|\bposter\b|\blogo\b|\bbild\b|plakat|imagen|\bimage\b|immagine|imagem|画像|그림|图片/,
  },
  {
    scene: 'code',
    label: 'Show me how you use code',
    detail: 'A mistake, how it is mended, and the result',
    named: /\berror message\b|\bcode\b|\bscript\b|\bbug\b|python|コード|코드|代码/,
  },
  {
    scene: 'question',
    label: 'Ask me something',
    detail: 'A question that decides how the work goes on',
    named: /\bask me (?:an?|one)\b/,
  },
]

const ALWAYS_OFFERED = ['research', 'page', 'spreadsheet']
const OFFERED = 3

/** The scene that somebody asked for by pressing its offer. */
export const offeredScene = (input: string): string | undefined =>
  OFFERS.find(({ label }) => label === input.trim())?.scene

/** The best fitting scene comes first. */
export function offersFor(request: string, asDocument: boolean): Question['options'] {
  const fitting = asDocument ? 'document' : sceneFor(request)
  const scenes = new Set([...(fitting ? [fitting] : []), ...ALWAYS_OFFERED])
  return [...scenes].slice(0, OFFERED).flatMap((scene) =>
    OFFERS.filter((offer) => offer.scene === scene).map(({ label, detail }) => ({
      value: scene,
      label,
      detail,
    })),
  )
}

/**
 * Where a kind of work was chosen, the app ends the request with a sentence that names it. Else what
 * something shall be put into says most, then what the first sentence names.
 */
export function sceneFor(request: string): string | undefined {
  const text = request.toLowerCase()
  const chosen = /\n\n((?:create|build|run) [^\n]+\.)$/.exec(text)?.[1]
  const [first = ''] = text.split(/[.:?!]\s|\n/)
  const target = /\bin(?:to)? (?:an?|one)\b(.*)/.exec(first)?.[1]
  for (const part of [chosen, target, first, text]) {
    const found = part && firstNamed(part)
    if (found) return found
  }
  return undefined
}

function firstNamed(text: string): string | undefined {
  const places = OFFERS.map(({ scene, named }) => ({ scene, at: text.search(named) }))
  return places.filter(({ at }) => at !== -1).toSorted((a, b) => a.at - b.at)[0]?.scene
}
