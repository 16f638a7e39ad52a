import type { Question } from '../../agent/agent'
import { ALL_TEXTS } from '../../agent/texts/texts'
import type { Texts } from '../../agent/texts/texts'

/** A scene that is offered to somebody who has asked for something of its kind. */
interface Offer {
  readonly scene: keyof Texts['offers']
  /** How people name such a thing in the languages of the app. */
  readonly named: RegExp
}

const OFFERS: readonly Offer[] = [
  {
    scene: 'skill',
    named: /\bskills?\b|habilidad|compétence|competenza|スキル|스킬|技能/,
  },
  {
    scene: 'research',
    named:
      /\b(?:research|compare|estimate|find out|work out|choose)\b|recherch|investiga|ricerca|pesquis|リサーチ|調査|조사|研究/,
  },
  {
    scene: 'page',
    named:
      /website|(?<!one-)\bpages?\b|\bsite\b|\bblog\b|\bonline store\b|webseite|sitio|página|pagina|サイト|ページ|웹사이트|网站|网页/,
  },
  {
    scene: 'spreadsheet',
    named:
      /spreadsheet|\btables?\b|\blist\b|\bbudget|\bexcel\b|tabelle|hoja de cálculo|tabla|feuille de calcul|tableau|foglio|tabella|planilha|tabela|シート|表計算|스프레드시트|表格/,
  },
  {
    scene: 'document',
    named:
      /\bdocument|\breports?\b|\bletter\b|\be-?mails?\b|\bproposal\b|\bbrief\b|\bguide\b|dokument|bericht|informe|rapport|relazione|relatório|文書|レポート|문서|보고서|文档|报告/,
  },
  {
    scene: 'slides',
    named:
      /\bslides?\b|\bdeck\b|presenta|présentation|präsentation|\bfolien|diapositi|apresenta|スライド|プレゼン|슬라이드|프레젠테이션|幻灯片|演示/,
  },
  {
    scene: 'chart',
    named:
      /\bcharts?\b|heatmap|\bfigures\b|\bgraphs?\b|visuali[sz]|grafik|gráfico|graphique|grafico|可視化|グラフ|시각화|차트|可视化|图表/,
  },
  {
    scene: 'diagram',
    named: /diagram|\btimeline\b|\bdraw\b|図|다이어그램|流程图/,
  },
  {
    scene: 'app',
    named: /\bapps?\b|\btool\b|\btracker\b|\bgenerator\b|calculator|アプリ|앱|应用/,
  },
  {
    scene: 'game',
    named:
      /\bgames?\b|\bspiele?\b|\bjuegos?\b|\bjeux?\b|\bgioc(?:o|hi)\b|\bjogos?\b|ゲーム|게임|游戏/,
  },
  {
    scene: 'notes',
    named: /checklist|\baction items\b|\bto-do\b|checkliste|lista de control|チェックリスト|清单/,
  },
  {
    scene: 'picture',
    named:
      /\bpicture\b|\bposter\b|\blogo\b|\bbild\b|plakat|imagen|\bimage\b|immagine|imagem|画像|그림|图片/,
  },
  {
    scene: 'code',
    named: /\berror message\b|\bcode\b|\bscript\b|\bbug\b|python|コード|코드|代码/,
  },
  {
    scene: 'question',
    named: /\bask me (?:an?|one)\b/,
  },
]

const ALWAYS_OFFERED = ['research', 'page', 'spreadsheet'] as const
const OFFERED = 3

/** The scene that somebody asked for by pressing its offer: its label is what they say by that. */
export const offeredScene = (input: string): string | undefined =>
  OFFERS.find(({ scene }) => ALL_TEXTS.some(({ offers }) => offers[scene].label === input.trim()))
    ?.scene

/** What two models can be seen to make differently. */
const COMPARED: readonly string[] = ['page', 'app', 'game']

export function comparedScene(request: string): string {
  const scene = sceneFor(request)
  return scene && COMPARED.includes(scene) ? scene : 'page'
}

/** The best fitting scene comes first. */
export function offersFor(
  request: string,
  asDocument: boolean,
  { offers }: Texts,
): Question['options'] {
  const fitting = asDocument ? 'document' : sceneFor(request)
  const scenes = new Set([...(fitting ? [fitting] : []), ...ALWAYS_OFFERED])
  return [...scenes].slice(0, OFFERED).map((scene) => ({ value: scene, ...offers[scene] }))
}

/**
 * Where a kind of work was chosen, the app ends the request with a sentence that names it. Else what
 * something shall be put into says most, then what the first sentence names.
 */
export function sceneFor(request: string): Offer['scene'] | undefined {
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

function firstNamed(text: string): Offer['scene'] | undefined {
  const places = OFFERS.map(({ scene, named }) => ({ scene, at: text.search(named) }))
  return places.filter(({ at }) => at !== -1).toSorted((a, b) => a.at - b.at)[0]?.scene
}
