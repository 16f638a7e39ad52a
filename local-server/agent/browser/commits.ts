import type { PageElement } from '../../../shared/browser/page'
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
/** Longer ones are headlines, and lead to something to read. */
const LONGEST_LINK = 24
const WRITTEN: readonly string[] = ['textbox', 'combobox', 'spinbutton']

const isEnter = (key: unknown) => /^(?:\w+\+)*(?:enter|return)$/i.test(asText(key))

/**
 * Whether a step may buy, send, delete or submit something, as far as the page's own words tell. The model may
 * know better, and says so itself; what a page says can only make this stricter.
 *
 * @param element what the step acts on. Unknown where it names none.
 */
export function mayCommit(step: JsonRecord, element: PageElement | undefined): boolean {
  const { role = '', name = '' } = element ?? {}
  const isShortLink = role === 'link' && name.length <= LONGEST_LINK
  const isPressed = (isShortLink || PRESSED.includes(role)) && COMMITS.test(name)
  const isSent = !element || (WRITTEN.includes(role) && !SEARCHES.test(name))
  switch (step.action) {
    case 'click':
      return isPressed
    case 'press':
      return isEnter(step.key) ? isPressed || isSent : asText(step.key) === ' ' && isPressed
    case 'type':
      // In many fields a line break sends what stands there.
      return isSent && (step.submit === true || asText(step.text).includes('\n'))
    default:
      return false
  }
}
