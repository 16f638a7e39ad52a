/*
 * Draws the settings: a header, the list of sections and the one that is open. The place prop
 * decides what shows; choosing a section writes a new place to the shared settingsPlace store, and
 * null there closes the settings. A wide window shows list and section together, a narrow one
 * shows either of them. On mount the focus goes to a row of the list, and an anchor, given or
 * worked out, then sends it on to a key field or scrolls to a part.
 */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { createElement, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { observeSize } from '../../../lib/page/observe-size'
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { host } from '../../../platform/host'
import { Button, IconButton, ModalHeader, Tooltip, useWayBack } from '../../../ui'
import { configuredProviders } from '../../lib/settings/provider-entries'
import {
  filterSettingsSections,
  shownSection,
  type SettingsSectionId,
} from '../../lib/settings/sections'
import { FailureBoundary } from '../../components/shell/FailureBoundary'
import { ScreenFailed } from '../../components/shell/screen-states'
import { handleSsoSignIn, isSsoConnected } from '../../state/account/sso'
import { orgBranding } from '../../state/data/branding'
import { settings } from '../../state/data/settings'
import { settingsPlace, type SettingsPlace } from '../../state/settings-dialog'
import { useCodeModePreference } from '../../lib/settings/code-mode-preference'
import { openSettingsState } from './draft/opening'
import { LanguagePicker } from './layout/LanguagePicker'
import { SECTION_PARTS } from './sections'
import { SettingsNav } from './SettingsNav'
import './settings.css'

const close = (): void => settingsPlace.set(null)
/**
 * Each call makes a new object, even for the section that is already open. useWayIn compares
 * places by identity and relies on this to tell the opening one from a later one.
 */
const show = (section: SettingsSectionId | null): void => settingsPlace.set({ section })

/**
 * Branding counts only if it is both enabled and editable by this person, so an empty store passes
 * false to the filter.
 */
function useSections() {
  const branding = useStore(orgBranding)
  const codeMode = useCodeModePreference()
  return filterSettingsSections({
    isWeb: host.isWeb,
    mobileShell: host.isMobileShell,
    codeModeAvailable: codeMode.available,
    codeModeEnabled: codeMode.enabled,
    branding: branding?.enabled === true && branding.canEdit,
    account: host.offers.account,
    connectors: host.offers.connectors,
  })
}

interface SettingsViewProps {
  readonly place: SettingsPlace
  readonly titleId: string
}

/** The sections of the settings, one of them open. */
export function SettingsView({ place, titleId }: SettingsViewProps) {
  const { isMobile } = useViewportBreakpoints()
  const sections = useSections()
  const section = shownSection(place.section, sections, isMobile)
  const body = useRef<HTMLDivElement>(null)
  useEffect(openSettingsState, [])
  useFirstFocus(body)
  // Layout effects run before effects, so the focus on an anchor comes after the first focus and
  // replaces it.
  useAnchor(section, useWayIn(place))
  // Null while a narrow window shows the list. The element made from it is keyed by the section,
  // so a switch mounts a fresh part and carries no state over.
  const Section = section && SECTION_PARTS[section]
  return (
    <>
      {isMobile ? (
        <NarrowHeader section={section} titleId={titleId} />
      ) : (
        <WideHeader titleId={titleId} />
      )}
      <div ref={body} className="settings">
        {isMobile && section === null && (
          <SettingsNav isPage items={sections} section={null} onSectionChange={show} />
        )}
        {!isMobile && <SettingsNav items={sections} section={section} onSectionChange={show} />}
        {Section && (
          <FailureBoundary of={section} fallback={(retry) => <ScreenFailed onRetry={retry} />}>
            {createElement(Section, { key: section })}
          </FailureBoundary>
        )}
      </div>
    </>
  )
}

function WideHeader({ titleId }: { readonly titleId: string }) {
  const t = useTexts('settings')
  const isSignedIn = useStore(isSsoConnected)
  // The settings close before the sign-in starts, and nothing here waits for its result.
  const signIn = () => {
    close()
    void handleSsoSignIn()
  }
  return (
    <ModalHeader
      id={titleId}
      title={t('nav.title')}
      onClose={close}
      right={
        <>
          <LanguagePicker />
          {host.isDesktop && host.offers.account && !isSignedIn && (
            <Tooltip content={t('header.signInTooltip')}>
              <Button size="sm" onClick={signIn}>
                {t('header.signIn')}
              </Button>
            </Tooltip>
          )}
        </>
      }
    />
  )
}

interface NarrowHeaderProps {
  readonly section: SettingsSectionId | null
  readonly titleId: string
}

function NarrowHeader({ section, titleId }: NarrowHeaderProps) {
  const t = useTexts('settings')
  // Active only while a section is open: the way back then leads to the list and doesn't close the
  // settings.
  useWayBack(section !== null, () => show(null))
  return (
    <ModalHeader
      id={titleId}
      title={section ? t(`nav.items.${section}`) : t('nav.title')}
      leading={
        <IconButton
          of="chevLeft"
          iconSize={20}
          label={t(section ? 'mobile.back' : 'mobile.close')}
          onClick={() => (section ? show(null) : close())}
        />
      }
      right={<LanguagePicker />}
    />
  )
}

/** Work begins at the section that is open. */
function useFirstFocus(body: { readonly current: HTMLElement | null }): void {
  // The ref object stays the same between renders, so this runs on mount and not at each change of
  // section. Without a matching row the focus stays where it was.
  useLayoutEffect(() => {
    const row = body.current?.querySelector<HTMLElement>('[aria-current], .nav-row')
    row?.focus({ preventScroll: true })
  }, [body])
}

/** Without any provider, the first key is what people come for. */
function useWayIn(place: SettingsPlace): string | undefined {
  // Both states keep what was true on mount. A key that is saved while the settings are open
  // therefore can't change the anchor and pull the focus away.
  const [opened] = useState(place)
  const [hasProvider] = useState(
    () => isSsoConnected.get() || configuredProviders(settings.get()).length > 0,
  )
  const first = host.offers.account ? HOSTED_PROVIDER : undefined
  // With no provider and no anchor, the opening place leads to the hosted provider, if the host
  // offers accounts. After a click in the list the place is another object, and only its own
  // anchor counts.
  return place === opened && !hasProvider ? (place.anchor ?? first) : place.anchor
}

/** A section may load slowly, and some lack the part. */
const SEEN_WITHIN_MS = 20_000

/** Leads to a part of the section, which may still have to load. Of a provider that is its key. */
function useAnchor(section: SettingsSectionId | null, anchor: string | undefined): void {
  useEffect(() => {
    if (!section || !anchor) return
    const end = Date.now() + SEEN_WITHIN_MS
    // A dialog that opens takes the focus in the next frame.
    let endHold: (() => void) | undefined
    // Two frames pass before the first look, so the dialog has taken its focus by then and can't
    // take it back from the field.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(look)
    })
    // Looks once per frame until it finds its target or the time is up, then gives up silently. In
    // the agent section a part without a password field isn't enough, so the search goes on;
    // elsewhere the part itself is scrolled to and the search ends.
    function look() {
      const part = document.getElementById(`settings-${section}-${anchor}`)
      const key = part?.querySelector<HTMLElement>('input[type=password]')
      if (key) {
        key.focus({ preventScroll: true })
        endHold = holdInView(key)
      } else if (part && section !== 'agent') part.scrollIntoView()
      else if (Date.now() < end) frame = requestAnimationFrame(look)
    }
    return () => {
      // The variable holds the latest request, as each new frame overwrites it, so this stops the
      // search at whatever stage it is.
      cancelAnimationFrame(frame)
      endHold?.()
    }
  }, [section, anchor])
}

/** The rows above still grow when their tests come in. The field stays in sight until the person does something. */
function holdInView(field: HTMLElement): () => void {
  const bring = () => field.scrollIntoView({ block: 'center' })
  const page = field.closest('.settings-page')
  // Any child of the page that changes its size brings the field back to the middle. Without a
  // page around the field there is nothing to watch, and it is centred just once.
  const ends = [...(page?.children ?? [])].map((part) => observeSize(part, bring))
  const end = () => {
    for (const endWatch of ends) endWatch()
  }
  // Each listener goes after its own first event, but the other two stay, and the effect's cleanup
  // calls the same function. The watches may thus be ended several times.
  for (const act of ['wheel', 'keydown', 'pointerdown']) {
    page?.addEventListener(act, end, { once: true, passive: true })
  }
  bring()
  return end
}
