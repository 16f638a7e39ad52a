/*
 * Draws the form for one messaging service, with its credentials, its hints and the buttons to
 * connect, test and disconnect. The useChannel hook holds what is typed, what is stored, which
 * fields are missing and how the last action ended; the card only shows these and passes presses
 * on. Which buttons appear depends on the state that the caller hands in.
 */
import { useTexts } from '../../../../lib/i18n'
import { Badge, Button, FormField, Icon, Input } from '../../../../ui'
import { ChannelLogo } from './ChannelLogo'
import { ChannelStatusBadge } from './ChannelStatusBadge'
import type { ChannelPlugin, ChannelState } from './channel-types'
import { useChannel } from './use-channel'
import '../layout/layout.css'
import './channels.css'

interface ChannelCardProps {
  readonly plugin: ChannelPlugin
  readonly state: ChannelState
  /**
   * Handed on to useChannel; the card itself never calls it.
   */
  readonly onChanged: () => void
}

/** One service: what it asks for, and whether it works. */
export function ChannelCard({ plugin, state, onChanged }: ChannelCardProps) {
  const t = useTexts('settingsTools')
  const channel = useChannel(plugin, state, onChanged)
  const { name, type, isOffered } = plugin
  // Shuts all three buttons. Connecting also waits for the stored fields, while testing and
  // disconnecting don't need them.
  const isOff = channel.isBusy || !isOffered
  return (
    <section aria-label={name}>
      <header className="channel-head">
        <ChannelLogo type={type} size={32} />
        <h3>{name}</h3>
        <code>{type}</code>
        <ChannelStatusBadge {...state} isOffered={isOffered} size="sm" />
      </header>
      <form
        // What is missing is said in the page's own words.
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          channel.connect()
        }}
      >
        <div className="channel-fields">
          {plugin.credentials.map((credential) => {
            // The stored fields may not be there yet, so each lookup has to bear their absence.
            // What was typed wins over what is stored, even when it was emptied, because only an
            // absent entry falls through.
            const stored = channel.fields?.[credential.name]
            // A stored secret isn't filled into its input, which stays blank until somebody types.
            // The placeholder and the badge tell that one is set. A stored value that isn't secret
            // is shown as it is.
            const isKept = credential.secret && stored?.isSet
            return (
              <FormField
                key={credential.name}
                required={credential.required}
                error={
                  channel.missing.includes(credential.name) &&
                  t('channels.fieldRequired', { field: credential.label })
                }
                label={
                  <>
                    {credential.label}
                    {stored?.isSet && (
                      <Badge size="xs" variant="muted">
                        {t('channels.fieldSet')}
                      </Badge>
                    )}
                  </>
                }
              >
                <Input
                  type={credential.secret ? 'password' : 'text'}
                  autoComplete="off"
                  spellCheck={false}
                  value={channel.typed[credential.name] ?? (credential.secret ? '' : stored?.value)}
                  placeholder={isKept ? t('channels.secretPlaceholder') : credential.description}
                  onChange={(text) => channel.type(credential.name, text)}
                />
              </FormField>
            )
          })}
        </div>
        <Notes plugin={plugin} />
        {channel.outcome && (
          <p
            className="setting-note channel-note"
            data-tone={OUTCOME_TONES[channel.outcome.kind]}
            role={channel.outcome.kind === 'error' ? 'alert' : 'status'}
          >
            {channel.outcome.text}
          </p>
        )}
        <div className="channel-actions">
          <Button
            variant="primary"
            type="submit"
            focusableWhenDisabled
            disabled={isOff || channel.isLoading}
          >
            <Icon of="power" size={14} />
            {t(state.isConfigured ? 'channels.saveReconnect' : 'channels.connect')}
          </Button>
          {state.isConfigured && plugin.supportsVerify && (
            <Button focusableWhenDisabled disabled={isOff} onClick={() => void channel.test()}>
              {t('channels.testConnection')}
            </Button>
          )}
          {state.isConfigured && (
            <Button
              variant="danger"
              focusableWhenDisabled
              disabled={isOff}
              onClick={() => void channel.disconnect()}
            >
              {t('channels.disconnect')}
            </Button>
          )}
        </div>
      </form>
    </section>
  )
}

/**
 * Maps the kind of an outcome to the colour of its note. A plain notice has no tone, and only an
 * error is announced as an alert.
 */
const OUTCOME_TONES = { notice: undefined, warning: 'warning', error: 'danger' } as const

/**
 * Hints that depend on the service alone, not on its connection. Several can show at once, and
 * none shows for an offered service without OAuth whose webhook needs no hand work.
 */
function Notes({ plugin }: { readonly plugin: ChannelPlugin }) {
  const t = useTexts('settingsTools')
  // The path is joined to the type with no separator, so it has to bring its own slash: type
  // "demo" with path "/hook" ends in /api/v1/channels/demo/hook. The server's public address stays
  // a placeholder for the reader to fill in.
  const { name, type, webhookPath } = plugin
  return (
    <>
      {webhookPath && !plugin.setsUpWebhook && (
        <p className="setting-note channel-note">
          {t('channels.registerWebhook', { channel: name })}{' '}
          <code>{`<server public URL>/api/v1/channels/${type}${webhookPath}`}</code>
        </p>
      )}
      {plugin.supportsOAuth && (
        <p className="setting-note channel-note">{t('channels.oauthNotWired')}</p>
      )}
      {!plugin.isOffered && (
        <p className="setting-note channel-note">
          {t('channels.orgComingSoon', { channel: name })}
        </p>
      )}
    </>
  )
}
