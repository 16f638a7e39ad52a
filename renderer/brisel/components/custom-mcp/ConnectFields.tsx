/*
 * Draws the form fields for adding an MCP server: name and address in sight, the OAuth client's id
 * and secret folded away beside the redirect address to register. It keeps no values itself. What
 * is typed goes up through change as a partial update and comes back down in values, so the owner
 * can keep it while these fields are off the screen.
 */
import { useEffect, useRef } from 'react'
import { CUSTOM_MCP_REDIRECT_URI } from '../../../../shared/custom-mcp'
import { useTexts } from '../../../lib/i18n'
import { Callout, Collapsible, FormField, Input } from '../../../ui'
import type { Values } from './use-connect'
import './custom-mcp.css'

interface ConnectFieldsProps {
  readonly values: Values
  /**
   * Gets only the field that was edited, such as { url }, so the owner has to merge it into the
   * rest.
   */
  readonly change: (changed: Partial<Values>) => void
  readonly isBusy: boolean
  readonly error?: string | undefined
}

export function ConnectFields({ values, change, isBusy, error }: ConnectFieldsProps) {
  const t = useTexts('library')
  const address = useRef<HTMLInputElement>(null)
  // Runs when the error's text changes, not on each render, so typing under a standing error does
  // not pull the focus back. A disabled field cannot take the focus, so isBusy has to be false by
  // the time the error arrives.
  useEffect(() => {
    if (error) address.current?.focus()
  }, [error])
  return (
    <fieldset className="field-stack" disabled={isBusy}>
      {error && <Callout variant="danger">{error}</Callout>}
      <FormField label={t('customMcp.name')} help={t('customMcp.nameHelp')} required>
        <Input
          value={values.label}
          onChange={(label) => change({ label })}
          maxLength={128}
          autoComplete="off"
        />
      </FormField>
      <FormField label={t('customMcp.url')} help={t('customMcp.urlHelp')} required>
        <Input
          ref={address}
          variant="mono"
          value={values.url}
          onChange={(url) => change({ url })}
          inputMode="url"
          autoComplete="off"
          spellCheck={false}
        />
      </FormField>
      <Collapsible
        variant="compact"
        title={t('customMcp.advanced')}
        panelClassName="field-stack custom-mcp-advanced"
      >
        <FormField label={t('customMcp.clientId')} help={t('customMcp.clientIdHelp')} optional>
          <Input
            variant="mono"
            value={values.clientId}
            onChange={(clientId) => change({ clientId })}
            autoComplete="off"
            spellCheck={false}
          />
        </FormField>
        <FormField label={t('customMcp.clientSecret')} optional>
          <Input
            variant="mono"
            type="password"
            value={values.clientSecret}
            onChange={(clientSecret) => change({ clientSecret })}
            autoComplete="new-password"
          />
        </FormField>
        <p className="field-help">
          {t('customMcp.redirectUri')}{' '}
          <code className="redirect-uri">{CUSTOM_MCP_REDIRECT_URI}</code>
        </p>
      </Collapsible>
    </fieldset>
  )
}
