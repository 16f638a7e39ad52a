/** Lies in a tree of its own: the page's rules don't reach it, nor its rules the page. */
export const STYLE = `
:host { all: initial; position: absolute; top: 0; left: 0; z-index: 2147483000; color-scheme: light dark; --ink: light-dark(#1b1d1f, #e6eaf2); --ink-3: light-dark(#5b6065, #9aa6ba); --surface: light-dark(#fff, #0e1626); --line: light-dark(#d3d4d3, #273450); --accent: light-dark(#177280, #7cc8d6) }
* { box-sizing: border-box; font: 13px/18px system-ui, sans-serif }
.outline { position: absolute; border: 2px solid var(--accent); border-radius: 2px; pointer-events: none }
.pin, .face { display: grid; place-items: center; color: #fff; font-size: 11px; font-weight: 600 }
.pin { position: absolute; width: 22px; height: 22px; padding: 0; border: 0; border-radius: 99px 99px 4px 99px; box-shadow: 0 1px 4px rgb(0 0 0 / .35); cursor: pointer }
.pin.is-resolved { opacity: .5 }
.pin:focus-visible, button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
.bubble { position: absolute; width: 300px; max-height: 320px; overflow-y: auto; border: 1px solid var(--line); border-radius: 10px; background: var(--surface); color: var(--ink); box-shadow: 0 8px 28px rgb(0 0 0 / .28) }
.said { padding: 10px 12px 0; overflow-wrap: anywhere; white-space: pre-wrap }
.by { display: flex; align-items: center; gap: 6px; color: var(--ink-3) }
.own { display: flex; gap: 8px; margin-inline-start: auto; opacity: 0 } :is(.said:hover, :focus-within) > .by > .own { opacity: 1 } @media (hover: none) { .own { opacity: 1 } }
.own button { padding: 0; border: 0; background: none; color: var(--ink-3); font-size: 12px; cursor: pointer } .own button:hover { color: var(--ink) } .own .is-sure { color: light-dark(#b3372b, #f0897b) }
.face { width: 16px; height: 16px; border-radius: 99px; font-size: 9px }
.said img { display: block; max-width: 100%; margin-top: 6px; border-radius: 6px }
.writer { display: grid; grid-template-columns: 1fr auto; align-items: end; gap: 6px; padding: 8px 8px 8px 12px }
.images { grid-column: 1 / -1; display: flex; gap: 4px } .images:empty { display: none } .images img { width: 40px; height: 40px; border-radius: 4px; object-fit: cover }
.refusal { grid-column: 1 / -1; color: light-dark(#b3372b, #f0897b) } .refusal:empty { display: none }
.rest { position: fixed; top: 12px; right: 12px; width: 300px; max-height: 60vh; overflow-y: auto; border: 1px solid var(--line); border-radius: 10px; background: var(--surface); color: var(--ink); box-shadow: 0 4px 18px rgb(0 0 0 / .2) }
.rest:not([open]) { width: auto } .rest[hidden] { display: none }
summary { padding: 8px 12px; cursor: pointer; border-radius: 10px } summary:focus-visible { outline: 2px solid var(--accent); outline-offset: -2px }
.card { display: block; width: 100%; padding: 0 0 10px; border: 0; border-top: 1px solid var(--line); background: none; color: inherit; text-align: start; cursor: pointer } .card:hover { background: color-mix(in srgb, var(--line) 40%, transparent) }
.writer.is-refused { box-shadow: inset 0 0 0 1px light-dark(#b3372b, #f0897b) }
textarea:read-only { opacity: .6 } textarea { width: 100%; min-height: calc(2lh + 8px); max-height: 180px; field-sizing: content; padding: 4px 0; border: 0; outline: 0; background: none; color: inherit; resize: none } textarea::placeholder { color: var(--ink-3) }
.send { width: 28px; height: 28px; border: 0; border-radius: 6px; background: var(--line); color: var(--ink); cursor: pointer }
:is(.images:not(:empty), textarea:not(:placeholder-shown)) ~ .send { background: var(--accent); color: light-dark(#fff, #0e1626) }
@media (pointer: coarse) {
* { font-size: 15px; line-height: 21px } textarea { font-size: 16px }
.pin::before { content: ''; position: absolute; inset: -9px }
.send { width: 40px; height: 40px } .own { gap: 0 } .own button { min-height: 40px; margin-block: -10px; padding: 0 8px; font-size: 14px }
summary { padding-block: 10px }
}`
