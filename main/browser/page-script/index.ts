/* oxlint-disable import/default -- these are texts: the build tool makes the default exports */
import type { ChallengeEntry, PageAnswer } from '../../../shared/browser/page'
import { inScope } from '../../../shell/view/bridge'
import aim from './aim.js?raw'
import dom from './dom.js?raw'
import elements from './elements.js?raw'
import fields from './fields.js?raw'
import focus from './focus.js?raw'
import options from './options.js?raw'
import pageText from './page-text.js?raw'
import reach from './reach.js?raw'
import secrets from './secrets.js?raw'
import text from './text.js?raw'
import type { PageRead, PageRequest, PageRequestKind } from './types'
import world from './world.js?raw'

/** How long a page may take to answer. */
export const PAGE_READ_TIMEOUT_MS = 10_000

/** Where a document's hidden half keeps what it knows between two questions. */
const WORLD = 'globalThis.__briselBrowserWorld'

/** What a page's hidden world runs to answer a request: a text, since nothing of ours lives there. */
export const pageWorldSource = <K extends PageRequestKind>(request: PageRequest<K>): string =>
  inScope(
    [dom, secrets, text, elements, fields, focus, pageText, options, reach, aim, world],
    `return pageWorld(document, ${WORLD} ??= newWorld(), ${JSON.stringify(request)})`,
  )

/** What the agent gets of a read. */
export const pageAnswer = (
  { url, title, scroll, elements: listed, text: words, truncated }: PageRead,
  challenges: readonly ChallengeEntry[],
): PageAnswer => ({ url, title, scroll, elements: listed, text: words, truncated, challenges })
