/*
 * Shows where the browser is and lets the person move through it. All it shows comes from the
 * state it is given; a click only sends a call to the desktop through tellPane, and nothing
 * changes here until a new state arrives. The row of tabs appears from two tabs on, above the bar.
 */
import { useEffect, useRef } from 'react'
import type { BrowserState, BrowserTabInfo } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { IconButton, Spinner } from '../../../ui'
import { addressLabel, isBlankPage, tabTitle } from '../../lib/turn/browser-words'
import { tellPane } from './place-page'
import './browser.css'

/** The tabs of a browser, and the way through the pages of the one that shows. */
export function PageBar({ state }: { readonly state: BrowserState }) {
  const t = useTexts('chat')
  const { sessionId, url, tabs, loading, canGoBack, canGoForward } = state
  const { back, forward, reload } = host.inAppBrowser
  // Back and forward follow what the state allows, while reload is there for any page. `as const`
  // keeps the labels as literal keys, which the typed texts can check.
  const steps = [
    { of: 'arrowLeft', label: 'browser.back', disabled: !canGoBack, go: back },
    { of: 'arrowRight', label: 'browser.forward', disabled: !canGoForward, go: forward },
    { of: 'reload', label: 'browser.reloadPage', disabled: false, go: reload },
  ] as const
  // Left empty for a blank page, so that the bar falls back to the words for a new tab.
  const site = isBlankPage(url) ? '' : addressLabel(url)
  return (
    <>
      {tabs.length > 1 && <Tabs sessionId={sessionId} tabs={tabs} />}
      <div className="browser-bar">
        {steps.map(({ of, label, disabled, go }) => (
          <IconButton
            key={of}
            of={of}
            size="sm"
            // Below it the page would cover it.
            tooltipSide="top"
            label={t(label)}
            disabled={disabled}
            onClick={() => void tellPane(go(sessionId))}
          />
        ))}
        <span className="browser-site cut" title={url}>
          <bdi>{site || t('browser.newTab')}</bdi>
        </span>
        {loading && <Spinner />}
      </div>
    </>
  )
}

interface TabsProps {
  readonly sessionId: string
  readonly tabs: readonly BrowserTabInfo[]
}

function Tabs({ sessionId, tabs }: TabsProps) {
  const t = useTexts('chat')
  const row = useRef<HTMLDivElement>(null)
  // Undefined when no tab is active; the effect then finds no pressed button and does nothing.
  const shown = tabs.find(({ active }) => active)?.id
  useEffect(() => {
    // Looks for the attribute that the buttons below set from `active`, so the two have to change
    // together.
    const tab = row.current?.querySelector('[aria-pressed="true"]')
    // `nearest` leaves a tab alone that is in view already. It runs when another tab becomes
    // active, not at each new list, so the row stays where the person scrolled it.
    tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [shown])
  return (
    <div ref={row} className="browser-tabs">
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          aria-pressed={tab.active}
          title={tab.url}
          onClick={() => void tellPane(host.inAppBrowser.activateTab(sessionId, tab.id))}
        >
          <span className="cut">{tabTitle(tab) || t('browser.newTab')}</span>
        </button>
      ))}
    </div>
  )
}
