/** What a plain browser shows of this page: it is the desktop app's, and needs its window. */
export function showDesktopOnly(): void {
  document.body.innerHTML = `
    <main style="display: grid; place-content: center; gap: 12px; min-height: 100vh; max-width: 52ch; margin: 0 auto; padding: 24px">
      <h1 style="font: var(--type-title)">This page belongs to the desktop app</h1>
      <p>It was opened in a plain browser, without the window that starts the local server for it.</p>
      <ul style="display: grid; gap: 4px; padding-left: 18px; list-style: disc">
        <li>Start the desktop app.</li>
        <li>Or open <a href="./web.html">the page for browsers</a>, where this server offers one.</li>
      </ul>
    </main>`
}
