/*
 * Draws the question that a paused connection test puts to the person, with one button to go on
 * and one to refuse. The kind of the pending test picks the body and the button texts: an approval
 * shows the request and its private target, a confirmation shows facts about the answer and
 * perhaps its first item. Nothing is decided here: both answers go to the callbacks, and busy and
 * error come in from outside.
 */
import type { ReactNode } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { formatList, formatNumber, useTexts } from '../../../lib/i18n'
import { Button, Callout } from '../../../ui'
import type { PendingConnectionTest } from '../../state/store/data-vault-forms'
import { CodeHighlight } from '../markdown/code/CodeHighlight'
import './datavault.css'

export interface ConnectionTestPromptProps {
  readonly pending: PendingConnectionTest
  readonly busy: boolean
  readonly error: string
  readonly onGoOn: () => void
  readonly onRefuse: () => void
}

/** A test asks whether it may reach a private address, or whether it found the right data. */
export function ConnectionTestPrompt(props: ConnectionTestPromptProps) {
  const { pending, busy, error, onGoOn, onRefuse } = props
  const t = useTexts('library')
  // The kind has just two bodies here, so this one flag also picks the matching words for both
  // buttons.
  const isApproval = pending.kind === 'approval'
  return (
    <>
      <div className="modal-body">
        {isApproval ? <PrivateHost {...pending} /> : <Preview {...pending} />}
      </div>
      <footer className="modal-footer">
        {error && <Callout variant="danger">{error}</Callout>}
        <div className="modal-actions">
          <Button variant="subtle" disabled={busy} onClick={onRefuse}>
            {t(
              isApproval ? 'dataVault.connectionTest.dontAllow' : 'dataVault.connectionTest.cancel',
            )}
          </Button>
          <Button variant="primary" busy={busy} onClick={onGoOn}>
            {busy
              ? t('dataVault.connectionTest.working')
              : t(
                  isApproval
                    ? 'dataVault.connectionTest.allow'
                    : 'dataVault.connectionTest.confirm',
                )}
          </Button>
        </div>
      </footer>
    </>
  )
}

/** Stand in the text where the request and its target go: a language may put them anywhere. */
const [REQUEST, TARGET] = ['\uE000', '\uE001']

function PrivateHost({ host }: Extract<PendingConnectionTest, { readonly kind: 'approval' }>) {
  const t = useTexts('library')
  const { host: name = '', host_ascii: ascii, port, method = '', path = '', addresses = [] } = host
  // The ASCII form is added only where it differs from the name, so that a lookalike name can be
  // noticed: "bücher" with "xn--bcher-kva" gives "bücher (xn--bcher-kva)", while "db" with "db"
  // stays "db".
  const plain = ascii && ascii !== name ? ` (${ascii})` : ''
  // Maps each marker to the element that takes its place. Pieces of ordinary text have no entry
  // and are drawn as they are.
  const code: Readonly<Record<string, ReactNode>> = {
    [REQUEST]: <code>{`${method} ${path}`}</code>,
    [TARGET]: <code>{`${name}${plain}:${port}`}</code>,
  }
  const where = t(
    host.this_computer
      ? 'dataVault.connectionTest.thisComputer'
      : 'dataVault.connectionTest.privateNetwork',
  )
  // The translation receives markers instead of elements, as it yields plain text. The split below
  // has a capture group, which keeps the markers in the result: "May A reach B?" with markers at A
  // and B becomes "May ", A, " reach ", B, "?".
  const text = t('dataVault.connectionTest.privateBody', {
    product: brandProductName(),
    request: REQUEST,
    target: TARGET,
    where,
    addresses: formatList(addresses),
  })
  return (
    <>
      <h2 className="s-h3">{t('dataVault.connectionTest.privateTitle')}</h2>
      <p>
        {text.split(/([\uE000\uE001])/).map((piece) => (
          <span key={piece}>{code[piece] ?? piece}</span>
        ))}
      </p>
    </>
  )
}

function Preview({ preview }: Extract<PendingConnectionTest, { readonly kind: 'confirmation' }>) {
  const t = useTexts('library')
  const { token_host: tokenHost, status = 0, size = 0, content_type: type, keys = [] } = preview
  const answer = t('dataVault.connectionTest.answerValue', { status, size })
  // A missing count is taken as 0, and then the row about hidden values is dropped.
  const hidden = preview.masked_count ?? 0
  // Pairs of name and value in the order of display. The filter at the end removes pairs with an
  // empty value, so absent facts leave no bare heading. The item count is compared with undefined,
  // because a count of 0 is a fact to show too.
  const facts = [
    [t('dataVault.connectionTest.tokenFrom'), tokenHost],
    [t('dataVault.connectionTest.dataFrom'), preview.data_host],
    [t('dataVault.connectionTest.answer'), [answer, type].filter(Boolean).join(', ')],
    [
      t('dataVault.connectionTest.items'),
      preview.item_count === undefined ? '' : formatNumber(preview.item_count),
    ],
    [t('dataVault.connectionTest.fields'), formatList(keys)],
    [
      t('dataVault.connectionTest.hidden'),
      hidden > 0 ? t('dataVault.connectionTest.hiddenValue', { count: hidden }) : '',
    ],
  ].filter(([, value]) => value)
  return (
    <>
      <h2 className="s-h3">{t('dataVault.connectionTest.previewTitle')}</h2>
      <p>{t('dataVault.connectionTest.previewBody', { product: brandProductName() })}</p>
      <dl className="vault-facts">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {preview.first_item !== undefined && (
        <div className="vault-first-item" data-testid="connector-test-preview-item">
          <CodeHighlight code={preview.first_item} language="json" maxHeight={220} />
        </div>
      )}
    </>
  )
}
