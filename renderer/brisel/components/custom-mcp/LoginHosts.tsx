import { useId } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { takeFocus } from './take-focus'
import './custom-mcp.css'

/** Asks whether a login may go where the server wants it to. */
export function LoginHosts({ hosts }: { readonly hosts: readonly string[] }) {
  const t = useTexts('library')
  const id = useId()
  return (
    // Takes the focus: the key that asked for the connection must not confirm this by accident.
    <fieldset aria-labelledby={id} className="login-hosts" tabIndex={-1} ref={takeFocus}>
      <p id={id}>{t('customMcp.confirmHosts')}</p>
      <ul>
        {hosts.map((host) => (
          <li key={host}>
            <Icon of="globe" />
            <span className="mono cut" title={host}>
              {host}
            </span>
          </li>
        ))}
      </ul>
      <p className="login-hosts-help">{t('customMcp.confirmHostsHelp')}</p>
    </fieldset>
  )
}
