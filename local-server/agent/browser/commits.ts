import type { AimedAt } from '../../../shared/browser/page'
import { asText, type JsonRecord } from '../../../shared/json'

/** How pages in the app's languages name what buys, sends, publishes or deletes. */
const COMMITS = new RegExp(
  [
    '\\b(?:buy|order|pay|purchase|check ?out|place|send|submit|post|publish|share|delete|remove|discard|confirm|book|reserve|subscribe|unsubscribe|sign up|register|accept|agree|apply|transfer|donate|save)\\b',
    '\\b(?:kaufen|bestellen|bezahlen|zahlen|senden|abschicken|absenden|veröffentlichen|löschen|entfernen|bestätigen|buchen|reservieren|abonnieren|kündigen|registrieren|annehmen|zustimmen|überweisen|spenden|speichern)\\b',
    '\\b(?:comprar|pedir|pagar|enviar|publicar|eliminar|borrar|excluir|apagar|confirmar|reservar|suscribir|assinar|registrar|aceptar|aceitar|transferir|donar|doar|guardar|salvar)',
    '\\b(?:acheter|commander|payer|envoyer|publier|supprimer|effacer|confirmer|valider|réserver|abonner|inscrire|accepter|virement|enregistrer)',
    '\\b(?:acquista|compra|ordina|paga|invia|pubblica|elimina|cancella|conferma|prenota|iscriviti|abbonati|registrati|accetta|trasferisci|dona|salva)',
    '購入|注文|支払|送信|投稿|公開|削除|確定|確認|予約|登録|同意|保存|구매|주문|결제|보내기|전송|게시|삭제|확인|예약|가입|동의|저장|购买|下单|支付|付款|发送|提交|发布|删除|确认|预订|注册|同意|保存',
  ].join('|'),
  'i',
)

const SEARCHES =
  /search|find|filter|\bq\b|such|filtern|buscar|pesquisa|recherch|cerca|検索|검색|搜索|查找/i

const PRESSED: readonly string[] = ['button', 'menuitem', 'clickable', 'option', 'tab']
/** Longer ones are headlines, or a text, and lead to something to read. */
const LONGEST_LINK = 24
const WRITTEN: readonly string[] = ['textbox', 'searchbox', 'combobox', 'spinbutton']
/** Enter sends the form of these, too. */
const SWITCHED: readonly string[] = ['checkbox', 'radio', 'switch', 'slider']
/** Whatever a page calls a field, more than this is nothing that people search for. */
const LONGEST_SEARCH = 120

const isEnter = (key: string) => /^(?:\w+\+)*(?:enter|return)$/i.test(key)
const isSpace = (key: string) => /^(?:\w+\+)* $/.test(key)

/**
 * Whether a step may buy, send, delete or submit something, as far as the page's own words tell. The model may
 * know better, and says so itself; what a page says can only make this stricter.
 *
 * @param on what the step acts on. Null where nobody knows.
 */
export function mayCommit(step: JsonRecord, on: AimedAt | null): boolean {
  const [key, text] = [asText(step.key), asText(step.text)]
  switch (step.action) {
    case 'click':
      return isPressed(on) || isWordless(step, on)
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
  const { role, name, is_frame: isFrame = false } = on
  const isShort = (role === 'link' || role === 'text') && name.length <= LONGEST_LINK
  return isFrame || ((isShort || PRESSED.includes(role)) && COMMITS.test(name))
}

/** A place in the page that can be pressed, and says nothing of itself. */
const isWordless = ({ element }: JsonRecord, on: AimedAt | null) =>
  element === undefined && on?.role === 'clickable' && on.name === ''

function isSent(on: AimedAt | null, text: string): boolean {
  if (!on) return true
  const { role, name } = on
  const isSearch =
    (role === 'searchbox' || SEARCHES.test(name)) &&
    text.length <= LONGEST_SEARCH &&
    !text.includes('\n')
  return SWITCHED.includes(role) || (WRITTEN.includes(role) && !isSearch)
}
