// Runs in a shared page: tells which of its sections is being read, and for how long.
;(() => {
  const started = new Map()
  const headings = () => [...document.querySelectorAll('h1, h2')]
  const current = () => {
    const passed = headings().filter((one) => one.getBoundingClientRect().top < innerHeight * 0.6)
    return passed.at(-1) ?? headings()[0]
  }
  setInterval(() => {
    if (document.visibilityState !== 'visible') return
    const now = current()
    if (now) started.set(now, (started.get(now) ?? 0) + 0.5)
    const sections = headings().map((one, index) => ({
      key: `${index}`,
      label: one.innerText.trim().slice(0, 80),
      seconds: started.get(one) ?? 0,
    }))
    parent.postMessage({ source: 'reading', sections }, '*')
  }, 500)
})()
