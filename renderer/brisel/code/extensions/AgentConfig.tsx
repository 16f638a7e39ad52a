/*
 * Shows the path it is given and hands that same path to openFile when the button is pressed. The
 * name `.codex/config.toml` in the description is fixed text and doesn't follow from the path.
 */
import { useTexts } from '../../../lib/i18n'
import { emphasised } from '../../../lib/i18n/emphasised'
import { Button } from '../../../ui'
import { openFile } from '../../state/actions/files'
import { FilePath } from '../session/view/facts'
import './extensions.css'

/** The file in which people set up the agent itself. */
export function AgentConfig({ path }: { readonly path: string }) {
  const t = useTexts('code')
  return (
    <div className="agent-config">
      <div>
        <strong>{t('extensions.config.title')}</strong>
        <p>
          {emphasised(
            (file) => t('extensions.config.description', { file }),
            <code>.codex/config.toml</code>,
          )}
        </p>
        <FilePath path={path} />
      </div>
      <Button size="sm" onClick={() => void openFile(path)}>
        {t('extensions.config.open')}
      </Button>
    </div>
  )
}
