import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Button, Icon } from '../../../../ui'
import type { FigureSource } from '../../../lib/turn/figure-sources'
import { CodeHighlight } from '../code/CodeHighlight'
import { isLocalArtifactLink, isSafeLinkUrl } from '../links'
import { OutsideLink } from '../OutsideLink'
import type { FigureActions } from './figure-context'
import { FigureCopyButton } from './FigureCopyButton'
import './figures.css'

const SNIPPET_HEIGHT = 160

interface FigureSourceItemProps extends FigureActions {
  readonly source: FigureSource
}

/** One place that a figure came from: what it is, what was asked there, and the way to it. */
export function FigureSourceItem({ source, onViewFile, onOpenStep }: FigureSourceItemProps) {
  const t = useTexts('chat')
  const { kind, label, page, url, queries, requests, stepId } = source
  const kindName = t(`figure.kinds.${kind}`)
  const hasFile = Boolean(source.path || source.attachment_id)
  const saysMore = label !== '' && label.toLowerCase() !== kindName.toLowerCase()
  return (
    <li className="figure-source">
      <p className="figure-source-head">
        <span className="figure-source-kind">{kindName}</span>
        {saysMore && (
          <span className="cut" title={label}>
            {label}
          </span>
        )}
        {page !== null && <span className="figure-source-page">{t('figure.page', { page })}</span>}
      </p>
      {url && <FigureSourceUrl url={url} />}
      {[...new Set(queries)].map((code) => (
        <FigureCodeSnippet
          key={code}
          caption="SQL"
          code={code}
          language="sql"
          copyLabel={t('figure.copySql')}
        />
      ))}
      {[...new Set(requests)].map((code) => (
        <FigureCodeSnippet
          key={code}
          caption={t('figure.request')}
          code={code}
          language="text"
          copyLabel={t('figure.copyRequest')}
          wrap
        />
      ))}
      <div className="figure-source-actions">
        {hasFile && onViewFile && (
          <Button size="xs" onClick={() => onViewFile(source)}>
            <Icon of="eye" size={12} />
            {t('figure.viewFile')}
          </Button>
        )}
        {stepId && onOpenStep && (
          <Button size="xs" onClick={() => onOpenStep(stepId)}>
            {t('figure.openStep')}
          </Button>
        )}
      </div>
    </li>
  )
}

function FigureSourceUrl({ url }: { readonly url: string }) {
  const leadsOut = isSafeLinkUrl(url) && !isLocalArtifactLink(url, { web: host.isWeb })
  return (
    <p className="figure-source-url">
      {leadsOut ? (
        <OutsideLink className="link" href={url}>
          {url}
        </OutsideLink>
      ) : (
        url
      )}
    </p>
  )
}

interface FigureCodeSnippetProps {
  readonly caption: string
  readonly code: string
  readonly language: string
  readonly copyLabel: string
  readonly wrap?: boolean
}

function FigureCodeSnippet({ caption, code, language, copyLabel, wrap }: FigureCodeSnippetProps) {
  return (
    <div className="figure-snippet">
      <div className="figure-snippet-head">
        {caption}
        <FigureCopyButton text={code} label={copyLabel} />
      </div>
      <CodeHighlight code={code} language={language} maxHeight={SNIPPET_HEIGHT} wrap={wrap} />
    </div>
  )
}
