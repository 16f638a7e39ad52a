interface Tab {
  readonly name: string
  readonly path: string
}

/** One tab for each sheet, walked with the arrow keys. */
export function drawTabs(
  sheets: readonly Tab[],
  panel: HTMLElement,
  onPick: (path: string) => void,
): HTMLElement {
  const bar = document.createElement('nav')
  bar.role = 'tablist'
  panel.id = 'sheet'
  panel.role = 'tabpanel'
  const tabs = sheets.map(({ name }) => {
    const tab = document.createElement('button')
    tab.role = 'tab'
    tab.textContent = name
    tab.setAttribute('aria-controls', panel.id)
    return tab
  })
  const pick = (index: number) => {
    for (const [at, tab] of tabs.entries()) {
      tab.ariaSelected = String(at === index)
      tab.tabIndex = at === index ? 0 : -1
    }
    panel.ariaLabel = sheets[index]?.name ?? ''
  }
  pick(0)
  const go = (index: number) => {
    const sheet = sheets[index]
    if (!sheet || tabs[index]?.ariaSelected === 'true') return
    pick(index)
    tabs[index]?.scrollIntoView({ inline: 'nearest', block: 'nearest' })
    onPick(sheet.path)
  }
  for (const [index, tab] of tabs.entries()) {
    tab.addEventListener('click', () => go(index))
    tab.addEventListener('keydown', ({ key }) => {
      const steps: Readonly<Record<string, number>> = {
        ArrowRight: index + 1,
        ArrowLeft: index - 1,
        Home: 0,
        End: tabs.length - 1,
      }
      const next = steps[key]
      if (next === undefined || !tabs[next]) return
      tabs[next].focus()
      go(next)
    })
  }
  bar.append(...tabs)
  return bar
}
