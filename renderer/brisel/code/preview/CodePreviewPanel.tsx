/*
 * Shows the page that a task's project serves in a sandboxed frame, with controls to reload it,
 * open it in the browser and change its width. The known URL goes through `previewAddress` first,
 * and what comes back decides the rest: without an address both buttons are disabled and an empty
 * state takes the place of the frame. The width and the count of reloads are stores of the module,
 * so they are shared by the previews of all tasks.
 */
import { useTexts } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import { EmptyState, Icon, IconButton, SegmentedControl } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { useKnownProjectActions } from '../data/use-project-actions'
import { openWebLink } from '../links/web-links'
import { PanelHead } from '../places/PanelHead'
import { previewAddress } from './preview-address'
import './preview.css'

/**
 * The keys double as values of the width control and as parts of its text keys: `tablet` needs the
 * text `previewPanel.tabletAriaLabel`. A new width also needs an entry in VIEWPORTS to be offered.
 */
const WIDTHS = { responsive: '100%', tablet: '768px', mobile: '390px' } as const
type Viewport = keyof typeof WIDTHS
const VIEWPORTS = [
  { value: 'responsive', icon: 'computer' },
  { value: 'tablet', icon: 'appWindow' },
  { value: 'mobile', icon: 'phone' },
] as const

/** Outlives the panel. */
const viewport = createStore<Viewport>('responsive')
/**
 * Part of the frame's key. Going from 0 to 1 makes React drop the iframe and mount a new one,
 * which loads the address again. Calling reload inside the frame would not do, as browsers forbid
 * that across origins.
 */
const reloads = createStore(0)

interface CodePreviewPanelProps {
  readonly session: CodingSession
}

/** The page that a project of the task serves. */
export function CodePreviewPanel({ session }: CodePreviewPanelProps) {
  const t = useTexts('code')
  const chosen = useStore(viewport)
  const round = useStore(reloads)
  // Undefined without a URL, for one that is no web link, and for one that leads to the App
  // itself. The frame and both buttons must use this value, not the raw `previewUrl`, or they
  // would get round that check.
  const address = previewAddress(useKnownProjectActions(session.id).previewUrl)
  return (
    <section id="code-preview-panel" className="preview" aria-label={t('previewPanel.ariaLabel')}>
      <PanelHead
        of="preview"
        title={t('previewPanel.title')}
        about={t('previewPanel.eyebrow')}
        closeLabel={t('previewPanel.closeAriaLabel')}
      >
        <IconButton
          of="refresh"
          size="sm"
          iconSize={16}
          label={t('previewPanel.reloadAriaLabel')}
          disabled={!address}
          onClick={() => reloads.set(round + 1)}
        />
        <IconButton
          of="externalLink"
          size="sm"
          iconSize={16}
          label={t('previewPanel.openInBrowserAriaLabel')}
          disabled={!address}
          onClick={() => address && openWebLink(address)}
        />
      </PanelHead>
      <div className="preview-bar">
        <code className="cut" title={address}>
          {address ?? t('previewPanel.unavailable')}
        </code>
        <SegmentedControl
          size="sm"
          aria-label={t('previewPanel.widthAriaLabel')}
          value={chosen}
          onValueChange={viewport.set}
          options={VIEWPORTS.map(({ value, icon }) => ({
            value,
            icon: <Icon of={icon} size={14} />,
            title: t(`previewPanel.${value}AriaLabel`),
          }))}
        />
      </div>
      {address ? (
        <div className="preview-stage">
          <iframe
            key={`${address}:${round}`}
            title={t('previewPanel.frameTitle')}
            src={address}
            style={{ width: WIDTHS[chosen] }}
            // Its origin is never the App's own, or this would undo itself.
            // oxlint-disable-next-line react/iframe-missing-sandbox
            sandbox="allow-forms allow-modals allow-popups allow-same-origin allow-scripts"
            referrerPolicy="no-referrer"
          />
        </div>
      ) : (
        <EmptyState
          icon={<Icon of="globe" size={20} />}
          title={t('previewPanel.empty.title')}
          description={t('previewPanel.empty.description')}
        />
      )}
    </section>
  )
}
