// Runs in the person's own browser, where they are signed in to Google. The service's own widget lets
// them choose; this reports to the app what they chose. `picker` was written into the page before it.
;(() => {
  const { state, accessToken, apiKey, appId, accountEmail, fileIds } = picker
  const LOAD_TIMER_MS = 9000
  const RETURN = 'You can close this tab and return to Verdile Brisel.'

  function report(values) {
    fetch('/result', { method: 'POST', body: JSON.stringify({ state, ...values }) }).catch(() => {})
  }

  function show(heading, text) {
    document.querySelector('h1').textContent = heading
    document.querySelector('p').textContent = text
  }

  function fail(text) {
    show('Could not load Google Picker', text)
    report({ cancelled: true })
  }

  const fileOf = (entry) => ({
    id: entry.id,
    name: entry.name,
    mimeType: entry.mimeType,
    iconUrl: entry.iconUrl,
    url: entry.url,
    resourceKey: entry.resourceKey || null,
  })

  function views({ DocsView, ViewId }) {
    const all = () => new DocsView(ViewId.DOCS).setIncludeFolders(true)
    const chosen =
      fileIds.length > 0 ? [new DocsView(ViewId.DOCS).setFileIds(fileIds.join(','))] : []
    return [...chosen, all(), all().setOwnedByMe(false), all().setEnableDrives(true)]
  }

  function open() {
    const kit = google.picker
    // A refusal inside the widget's own frame looks the same as a person who takes their time.
    const timer = setTimeout(report, LOAD_TIMER_MS, { signal: 'suspected-account-mismatch' })
    const builder = new kit.PickerBuilder()
      .setOAuthToken(accessToken)
      .setDeveloperKey(apiKey)
      .setAppId(appId)
      .setTitle(`Choose files from ${accountEmail}`)
      .enableFeature(kit.Feature.MULTISELECT_ENABLED)
      .enableFeature(kit.Feature.SUPPORT_DRIVES)
      .setCallback(({ action, docs = [] }) => {
        if (!['picked', 'cancel', 'error'].includes(action)) return
        clearTimeout(timer)
        if (action === 'picked') {
          show(docs.length === 1 ? '1 file selected' : `${docs.length} files selected`, RETURN)
          report({ files: docs.map(fileOf) })
        } else if (action === 'cancel') {
          show('Picker closed', RETURN)
          report({ files: [] })
        } else {
          show(
            'Could not open Google Drive',
            `This is usually caused by ${accountEmail} not being the active Google account in this browser. Switch to that account (check the avatar menu on a Google page), close this tab, and try again from Brisel.`,
          )
          report({
            error: `Google Picker could not open — the browser’s active Google account may not match ${accountEmail}.`,
          })
        }
      })
    for (const view of views(kit)) builder.addView(view)
    builder.build().setVisible(true)
  }

  // Whoever closes the page has chosen nothing more. After a report this one counts no longer.
  addEventListener('pagehide', () => {
    navigator.sendBeacon('/result', JSON.stringify({ state, cancelled: true }))
  })
  addEventListener('load', () => {
    if (!window.gapi) {
      fail('Your connection to Google may be blocked. Close this tab and try again.')
      return
    }
    gapi.load('picker', { callback: open, onerror: () => fail('Close this tab and try again.') })
  })
})()
