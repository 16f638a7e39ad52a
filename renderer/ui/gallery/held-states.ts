const HELD = [
  [':focus-visible', '.is-focus'],
  [':focus-within', '.is-focus'],
  [':focus', '.is-focus'],
  [':hover', '.is-hover'],
  [':active', '.is-pressed'],
] as const

/**
 * Lets a class hold a state that only a pointer or a key can bring about, so that the gallery can
 * show all of them side by side: a second copy of the kit's rules that also listens to classes.
 */
export function holdStates(): void {
  const rules = [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => !(rule instanceof CSSFontFaceRule))
    .map((rule) => rule.cssText)
  const copy = document.createElement('style')
  copy.textContent = rules
    .join('\n')
    .replace(/:(?:focus-visible|focus-within|focus|hover|active)(?![\w-])/g, (state) => {
      const held = HELD.find(([pseudo]) => pseudo === state)
      return held ? `:is(${held[0]}, ${held[1]})` : state
    })
  document.head.append(copy)
}
