import { escapeHtml } from '../../../shared/text/escape-html'
import { headingOfTab, type DocRecord } from '../../../shared/documents/document'
import { blocksHtml } from '../../../shared/documents/written/html'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import { chipTextIn } from './chip-text'
import { drawnBlocks } from './pictures'

const STYLE = `body{max-width:44rem;margin:3rem auto;padding:0 1.5rem;color:#1b2129;font:16px/1.6 system-ui,sans-serif}
h1,h2,h3,h4{line-height:1.25;break-after:avoid}p{white-space:pre-wrap}tr,figure,aside{break-inside:avoid}
table{border-collapse:collapse;width:100%;margin:1.5rem 0}td,th{padding:.4rem .6rem;border-bottom:1px solid #d8dde3}th:not([align]){text-align:start}th{color:#5b6672;font-size:.9rem}:is(td,th):first-child{padding-inline-start:0}:is(td,th):last-child{padding-inline-end:0}
aside{padding:.8rem 1rem;border-radius:.5rem;background:#eff2f5}pre{padding:1rem;border-radius:.5rem;background:#eff2f5;overflow:auto}
img{max-width:100%}figure{margin:1.5rem 0}li:has(>input){list-style:none}li>input{margin-inline-start:-1.4rem}blockquote{margin-inline-start:0;padding-inline-start:1rem;border-inline-start:2px solid #d8dde3}figcaption{color:#5b6672;font-size:.9rem}`

/** The document as one page that needs nothing else. */
export function pageOf(doc: DocRecord, locale: SupportedLocale): string {
  const sections = doc.tabs.map((tab) => {
    const heading = headingOfTab(doc, tab)
    const blocks = blocksHtml({ blocks: drawnBlocks(tab, locale) }, chipTextIn(locale))
    return `${heading && `<h2>${escapeHtml(heading)}</h2>`}${blocks}`
  })
  const name = escapeHtml(doc.title)
  return `<!doctype html><html dir="auto"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${name}</title><style>${STYLE}</style></head><body><h1>${name}</h1>${sections.join('')}</body></html>\n`
}
