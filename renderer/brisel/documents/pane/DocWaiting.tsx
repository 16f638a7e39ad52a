import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, SkeletonBar } from '../../../ui'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { besideDocument } from '../../state/beside'
import { DocHeaderTitle } from '../tabs/DocHeaderTitle'
import '../../components/shell/app-shell.css'
import '../document-pane.css'

/** Stands for the text while the document is on its way. */
export function DocLines() {
  const t = useTexts('docs')
  return (
    <output className="doc-loading" aria-label={t('pane.loading')}>
      {['100%', '100%', '82%', '64%'].map((width, at) => (
        // oxlint-disable-next-line react/no-array-index-key
        <SkeletonBar key={at} width={width} />
      ))}
    </output>
  )
}

/** Stands for the pane beside a task while the editor itself loads. */
export function DocWaiting() {
  const shown = useStore(besideDocument)
  const t = useTexts('docs')
  const title = (shown && artifactTitle(shown.artifact)) || t('doc')
  return (
    <section className="doc" aria-label={title}>
      <header className="screen-head doc-head">
        <Icon of="doc" />
        <DocHeaderTitle title={title} />
      </header>
      <div className="doc-stage">
        <DocLines />
      </div>
    </section>
  )
}
