import type { AimedAt } from '../../../shared/browser/page'
import { asText, type JsonRecord } from '../../../shared/json'
import { COOKIE_CHOICES, HARMLESS_ALONE, HARMLESS_PARTS, SHOWS } from './harmless-words'
import { isForSearch } from './search-fields'

/** How pages in the app's languages name what buys, sends, publishes, allows or deletes. */
const COMMITS = new RegExp(
  [
    // `\b` knows English letters alone, and finds no word that begins with an umlaut.
    ...[
      'buy|order|pay|purchase|check ?out|place|send|submit|post|reply|publish|share|delete|erase|remove|discard|confirm|book|reserve|subscribe|unsubscribe|sign up|register|accept|agree|allow|authori[sz]e|grant|apply|transfer|withdraw|donate|save|merge|deploy|deactivate|sell|refund|revoke|sign(?! (?:in|out)(?!\\p{L}))',
      'make (?:\\S+ )?public|empty (?:\\S+ )?(?:trash|bin|spam)|(?:create|generate|rotate) (?:\\S+ ){0,2}(?:keys?|secret|tokens?)',
      '(?:make|complete|finish|finali[sz]e) (?:\\S+ )?(?:payment|booking|reservation)|(?:close|cancel) (?:\\S+ )?(?:account|booking|membership|plan|reservation|subscription)',
      'kaufen|bestellen|bezahlen|zahlen|senden|abschicken|absenden|antworten|veröffentlichen|teilen|löschen|entfernen|bestätigen|buchen|reservieren|abonnieren|kündigen|registrieren|annehmen|zustimmen|zulassen|erlauben|autorisieren|freigeben|überweisen|spenden|speichern|unterschreiben|verkaufen|erstatten|widerrufen|papierkorb leeren',
      '(?:auftrag|bestellung|buchung|gebot|kauf|konto|vertrag|zahlung|überweisung) (?:\\S+ ){0,2}(?:abgeben|abschließen|aufgeben|ausführen|auslösen|erteilen|schließen|tätigen)',
    ].map((words) => `(?<!\\p{L})(?:${words})(?!\\p{L})`),
    '(?<!\\p{L})(?:comprar|pedir|pagar|enviar|responder|publicar|comparti|eliminar|borrar|excluir|apagar|confirmar|reservar|suscribir|assinar|registrar|aceptar|aceitar|autorizar|permitir|transferir|donar|doar|guardar|salvar|vender|reembolsar|revocar|revogar|vaciar|esvaziar|(?:concluir|fazer|fechar|finalizar|hacer|realizar|tramitar) (?:\\S+ )?(?:compra|pago|pagamento|pedido|reserva|transfer[eê]ncia)|dar(?:me|se)? de baja|cancelar (?:\\S+ )?(?:assinatura|conta|cuenta|reserva|suscripción))',
    '(?<!\\p{L})(?:(?:achet|command|pay|régl|envoy|publi|partag|supprim|effac|confirm|valid|réserv|abonn|résili|accept|autoris|enregistr)e[rz]|j(?:e |.)(?:m.)?(?:achèt|command|pa[iy]|règl|envoi|supprim|confirm|valid|réserv|abonn|résili)e|inscrire|répondre|virement|vendre|rembourser|révoquer|vider|(?:passer|finaliser) (?:\\S+ |l.)?(?:achat|commande|paiement))',
    '(?<!\\p{L})(?:(?:acquista|compra|ordina|paga|invia|rispondi|pubblica|condividi|elimina|cancella|conferma|prenota|iscriviti|abbonati|registrati|accetta|autorizza|consenti|trasferisci|bonifico|dona|salva|disdici|vendi|rimborsa|revoca|svuota)(?:l[aeio]|mento|re|ti|zione)?(?!\\p{L})|(?:completa|concludi|effettua) (?:\\S+ |l.)?(?:acquisto|ordine|pagamento|prenotazione))',
    '購入|買う|注文|支払|決済|振込|振り込|送金|送信|返信|投稿|公開|共有|削除|確定|確認|予約|登録|申し?込|解約|退会|同意|許可|承認|保存|販売|出品|返金|署名|空にする|구매|주문|결제|송금|이체|보내기|답장|전송|제출|게시|공유|삭제|확인|예약|가입|신청|등록|해지|탈퇴|동의|허용|승인|저장|판매|환불|서명|비우기|购买|下单|支付|付款|结算|转账|汇款|发送|回复|提交|发布|分享|删除|确认|预订|注册|注销|退订|同意|允许|授权|保存|出售|退款|撤销|签署|清空',
  ].join('|'),
  'iu',
)

/** Two things in one: "Review and pay", "Go to checkout". */
const JOINS =
  /(?<!\p{L})(?:and|then|to|und|zu[mr]?|y|e|a[il]?|all[aeo]|et|à|aux?|ed|para)(?!\p{L})|[&+/,:]|して|[にへ]進|하고|및|[并和且后]|前往/iu
const PAYS =
  /replace|payment|checkout|paiement|caisse|pago|caja|pagament|cassa|caixa|zahlung|kasse|レジ|결제|结算|收银/i
const COOKIES = /cookie|クッキー|쿠키/i
/** Whoever signs up somewhere agrees to these, and to cookies as well. */
const TERMS =
  /terms|conditions|bedingungen|\bagb\b|términos|condiciones|termini|condizioni|termos|condições|規約|약관|条款|协议/i
/** Numbers, single letters as for sizes, and what stands for "next", "close", "menu", "more" or "less". */
const SIGNS = /(?<!\p{L})\p{sc=Latin}(?!\p{L})|[\s\d\p{P}\p{Sm}‹›«»◀▶◄►▲▼△▽▴▾◂▸✕✖❌☰]/gu

const PRESSED: readonly string[] = ['menuitem', 'clickable', 'option', 'tab']
/** Longer ones are headlines, or a text, and lead to something to read. */
const LONGEST_LINK = 24
/** Shops answer questions where they stand: "Can I order without an account?" */
const EXPLAINS =
  /[?？]\s*$|方法(?:について)?$|^(?:(?:how|why|where|when|wie|warum|wo|wann|pourquoi|quand|où|cómo|dónde|cuándo|como|onde|quando|perché)(?!\p{L})|com(?:e|ment) \p{L}{3,}(?:er|ir|re)(?!\p{L}))/iu
/** What the law wants to stand where somebody orders. Hardly a headline has it. */
const OBLIGES =
  /zahlungspflichtig|(?<!\p{L})kostenpflichtig(?!\p{L})|obligation to pay|obligation de paiement|obligaci[oó]n de pago|obbligo di pagare|obriga[cç][aã]o de pagamento/iu
const WRITTEN: readonly string[] = ['textbox', 'searchbox', 'combobox', 'spinbutton']
/** Enter sends the form of these, too. */
const SWITCHED: readonly string[] = ['checkbox', 'radio', 'switch', 'slider']
/** Whatever a page calls a field, more than this is nothing that people search for. */
const LONGEST_SEARCH = 120

const isEnter = (key: string) => /^(?:\w+\+)*(?:enter|return)$/i.test(key)
const isSpace = (key: string) => /^(?:\w+\+)* $/.test(key)

/**
 * Whether a step may buy, send, delete or submit something, as far as the page's own words tell. The model may
 * know better, and says so itself: that can only make this stricter.
 *
 * @param on what the step acts on. Null where nobody knows.
 */
export function mayCommit(step: JsonRecord, on: AimedAt | null): boolean {
  const [key, text] = [asText(step.key), asText(step.text)]
  switch (step.action) {
    case 'click':
      return isPressed(on)
    case 'drag':
      return on?.is_frame === true
    case 'press':
      if (isEnter(key)) return isPressed(on) || isSent(on, on?.value ?? '')
      return isSpace(key) && isPressed(on)
    case 'type':
      // In many fields a line break sends what stands there.
      return (step.submit === true || text.includes('\n')) && isSent(on, text)
    case 'select':
      return on?.sends_form === true
    default:
      return false
  }
}

function isPressed(on: AimedAt | null): boolean {
  if (!on) return false
  const { role, name, question, is_frame: isFrame = false, only_shows: onlyShows = false } = on
  if (isFrame) return true
  if (onlyShows) return false
  const said = asRead(name)
  if (question !== undefined) return isSerious(said, question)
  if (isHarmless(said)) return false
  if (role === 'button') return true
  // A picture without a word, say.
  if (role === 'clickable' && said === '') return true
  const isRead = role === 'link' || role === 'text'
  if (!isRead && !PRESSED.includes(role)) return false
  const isLong = name.length > LONGEST_LINK
  if (isLong && EXPLAINS.test(said)) return false
  if (role !== 'text' && OBLIGES.test(said)) return true
  return !(isLong && isRead) && COMMITS.test(said)
}

/** What an "OK" or "Continue" says yes to. Few people read what a page says of its cookies. */
function isSerious(answer: string, question: string): boolean {
  if (COOKIES.test(question) && !TERMS.test(question)) return false
  if (COMMITS.test(question)) return true
  return !isHarmless(answer) && (COMMITS.test(answer) || /[?？]/.test(question))
}

/** Whether it is known to commit nobody. Of buttons that do commit somebody no list would ever be whole. */
function isHarmless(name: string): boolean {
  if (HARMLESS_ALONE.test(name)) return true
  // "Show orders" is, but not "Show and order".
  if (SHOWS.test(name)) return !(JOINS.test(name) && (COMMITS.test(name) || PAYS.test(name)))
  const known = name.replaceAll(HARMLESS_PARTS, ' ')
  const left = COOKIES.test(known) ? known.replaceAll(COOKIE_CHOICES, ' ') : known
  return name !== '' && left.replaceAll(SIGNS, '') === ''
}

/** Without what nobody sees: pages say where a long word may break, as in "be\u00ADstellen". */
const asRead = (name: string) => name.normalize('NFKC').replaceAll(/\p{Cf}/gu, '')

function isSent(on: AimedAt | null, text: string): boolean {
  if (!on || on.is_frame) return true
  const { role, name } = on
  const isSearch =
    (role === 'searchbox' || isForSearch(asRead(name))) &&
    text.length <= LONGEST_SEARCH &&
    !text.includes('\n')
  return SWITCHED.includes(role) || (WRITTEN.includes(role) && !isSearch)
}
