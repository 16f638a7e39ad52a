import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import { agentLabel } from '../../state/store/server'
import './browser.css'

/** What the agent gets to see of what the person does here. */
export function ReadsNote({ children }: { readonly children: string }) {
  const t = useTexts('chat')
  return (
    <details className="browser-note">
      <summary>
        <Icon of="chevRight" size={12} />
        {t('browser.learnWhat', { agent: useStore(agentLabel) })}
      </summary>
      <p>{children}</p>
    </details>
  )
}
