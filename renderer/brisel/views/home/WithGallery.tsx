import { useEffect, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { Button, Icon } from '../../../ui'
import { BrowserShortcutButton } from '../../components/browser/BrowserShortcutButton'
import { gallery, hideGallery, showGallery, watchGallery } from '../../state/gallery'
import './home.css'

const GalleryPanel = createPart(
  async () => (await import('../../components/gallery/GalleryPanel')).GalleryPanel,
)

/** The home screen, with the examples beside it or the way to them. */
export function WithGallery({ children }: { readonly children: ReactNode }) {
  const t = useTexts('shell')
  const { isOpen, manifest } = useStore(gallery)
  const { isMobile } = useViewportBreakpoints()
  useEffect(watchGallery, [])
  return (
    <div className="home-frame" data-gallery={isOpen || undefined}>
      <div className="home">{children}</div>
      {isOpen && isMobile && (
        <div className="gallery-scrim" aria-hidden="true" onClick={() => hideGallery('button')} />
      )}
      {isOpen && <GalleryPanel />}
      {!isOpen && (
        <div className="home-corner">
          {manifest && (
            <Button size="sm" variant="subtle" onClick={() => showGallery('button')}>
              <Icon of="grid" />
              {t('gallery.open')}
            </Button>
          )}
          <BrowserShortcutButton />
        </div>
      )}
    </div>
  )
}
