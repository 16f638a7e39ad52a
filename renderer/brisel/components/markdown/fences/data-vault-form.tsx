import { useEffect, useMemo, useRef } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Callout, Icon, SpokenText } from '../../../../ui'
import { saidOf } from '../../../lib/records'
import { parseDataVaultFormSpec } from '../../../lib/data-vault/parse-form'
import { savedConnections } from '../../../state/data/connections'
import {
  getDataVaultFormSpec,
  patchDataVaultFormSpec,
  setDataVaultFormSpec,
} from '../../../state/store/data-vault-forms'
import type { Fence, FenceProps } from '.'
import './form-chip.css'

const PATCH = 'data-vault-form-patch'

/**
 * A form opens beside the chat when the agent has just written it. One from earlier waits until it is
 * pressed, and a patch from earlier has nothing to change any more.
 */
function FormFence({ name, text, complete, wasLive, conversationId }: FenceProps) {
  const t = useTexts('chat')
  /** Until the agent's words have taken effect, which they do once. */
  const isLive = useRef(wasLive)
  const connections = useStore(savedConnections)
  // Null while the text is incomplete, which keeps half a form from being reported as broken.
  const parsed = useMemo(() => (complete ? parseDataVaultFormSpec(text) : null), [complete, text])

  useEffect(() => {
    // Without a conversation the effect leaves the ref untouched, so a later run that has one can
    // still act.
    if (!isLive.current || !parsed || !conversationId) return
    // Cleared before the store is written, so a later run, say after a change of text or
    // translator, does not overwrite what has happened to the form since.
    isLive.current = false
    // Errors come first, so an unreadable patch also replaces the stored form with the error form.
    if (!parsed.spec) setDataVaultFormSpec(conversationId, unreadable(parsed.error, text, t))
    else if (name === PATCH) patchDataVaultFormSpec(conversationId, parsed.spec)
    else setDataVaultFormSpec(conversationId, parsed.spec)
  }, [parsed, conversationId, name, text, t])

  // This has to stand below the hooks, since the effect above still applies the patch.
  if (name === PATCH) return null
  if (!parsed) {
    return (
      <span className="form-chip">
        <Icon of="database" size={14} /> {t('markdown.form.preparing')}
      </span>
    )
  }
  if (!parsed.spec) {
    return (
      <Callout variant="danger" title={t('markdown.form.specDidNotParse')}>
        <code>{parsed.error}</code>
        <p>{t('markdown.form.useSidePanel')}</p>
      </Callout>
    )
  }
  const { spec } = parsed
  const title = saidOf(spec['title'])
  // One saved connection with the same engine is enough to drop the hint. While the connections
  // are not there, the comparison with true gives false and the hint shows.
  const isFilledOut = connections?.some(({ engine }) => engine === spec['engine']) === true
  return (
    <>
      {wasLive && (
        <SpokenText>{`${title} ${t('chatView.connectIntro.fillOutForm')}`.trim()}</SpokenText>
      )}
      <button
        type="button"
        className="form-chip"
        title={t('markdown.form.openInSidePanel')}
        onClick={() => {
          // A form already stored for the conversation is kept, so pressing the chip does not
          // replace it with the text as first written.
          if (conversationId && !getDataVaultFormSpec(conversationId)) {
            setDataVaultFormSpec(conversationId, spec)
          }
        }}
      >
        <Icon of="database" size={14} />
        <span>
          <b>{title || t('markdown.form.form')}</b>
          {!isFilledOut && t('markdown.form.fillItOut')}
        </span>
      </button>
    </>
  )
}

/**
 * Bounds the raw text kept in the error form: of 1,500 letters the first 1,000 stay, followed by a
 * line break and an ellipsis.
 */
const SHOWN_LETTERS = 1000

/** Stands in the panel for a form that nobody can read. */
const unreadable = (
  error: string,
  text: string,
  t: ReturnType<typeof useTexts<'chat'>>,
): Readonly<Record<string, unknown>> => ({
  form_id: 'fm_parse_error',
  title: t('markdown.form.parseErrorTitle'),
  subtitle: t('markdown.form.parseErrorSubtitle'),
  logo: 'database',
  logo_color: 'var(--danger)',
  fields: [],
  form_error: error,
  actions: [
    { id: 'retry', label: t('markdown.form.askRetry'), kind: 'primary' },
    { id: 'dismiss', label: t('markdown.form.dismiss'), kind: 'cancel' },
  ],
  _raw: text.length > SHOWN_LETTERS ? `${text.slice(0, SHOWN_LETTERS)}\n…` : text,
  _is_error: true,
})

export const fence: Fence = {
  names: ['data-vault-form', PATCH],
  group: 'forms',
  Block: FormFence,
}
