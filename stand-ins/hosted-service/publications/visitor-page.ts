/*
 * Builds, as strings, the HTML that a browser gets at the address of a shared page: the artifact
 * with a bar for comments, or a page that asks or refuses. visitorPage leaves its frame inert in a
 * template and its texts in a hidden list; the script at the end reads both and puts the frame in
 * place. The other pages go through roomPage, and their forms post an account or a password back
 * to the address they were opened at. Titles, names and emails pass through escapeHtml before they
 * enter the markup.
 */
import { escapeHtml } from '../../../shared/text/escape-html'
import { roomPage } from '../../../shared/web-page/room-page'
import type { Account } from '../accounts'
import type { Publication } from './publication'
import script from './visitor.js?raw'

/**
 * Frame and bar are both fixed without a z-index, so the bar lies on top because it comes later in
 * the body.
 */
const STYLE = `
body { margin: 0; font: 13px/20px system-ui, sans-serif }
iframe { position: fixed; inset: 0; width: 100%; height: 100%; border: 0 }
nav { position: fixed; right: 16px; bottom: 16px; display: flex; align-items: center; gap: 10px; padding: 6px 6px 6px 14px; border-radius: 99px; background: #1b1d1f; color: #fff; box-shadow: 0 4px 18px rgb(0 0 0 / .3) }
nav button, nav a { padding: 4px 12px; border: 0; border-radius: 99px; background: #fff; color: #1b1d1f; font: inherit; text-decoration: none; cursor: pointer }
nav a { margin-left: -8px }
nav button[aria-pressed='true'] { background: #7cc8d6 }`

/** What the script around the page says, and the comments in it. */
const TEXTS = {
  placeholder: 'Add a comment…',
  reply: 'Reply…',
  send: 'Send',
  rest: 'Other comments',
  edit: 'Edit',
  remove: 'Delete',
  removeSure: 'Delete for good?',
  closed: 'You can’t comment here any more. Copy your words if you want to keep them.',
  failed: 'This could not be sent. Try again.',
}

/** The page of an artifact: itself, in a frame of its own, and the way to say something about it. */
export const visitorPage = (
  publication: Publication,
  visitor: Account | null,
  frame: string,
): string => `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(publication.title)}</title><link rel="icon" href="data:,"><style>${STYLE}</style></head>
<body><template><iframe src="${escapeHtml(frame)}" title="${escapeHtml(publication.title)}" sandbox="allow-scripts allow-popups allow-forms allow-modals allow-downloads"></iframe></template>
<nav>${
  visitor
    ? `${escapeHtml(visitor.name)} <button type="button" aria-pressed="false">Comment</button>`
    : `<a href="?who">Sign in to comment</a>`
}</nav>
<dl hidden>${Object.entries(TEXTS)
  .map(([name, text]) => `<dd data-name="${name}">${escapeHtml(text)}</dd>`)
  .join('')}</dl>
<script>${script}</script></body></html>
`

/**
 * Without an action the form posts to the address it is shown at, so the same markup works under
 * any slug.
 */
const form = (fields: string) => `<form method="post">${fields}</form>`

/** Asks who somebody is, as the sign-in page does. */
export const whoPage = (accounts: readonly Account[]): string =>
  roomPage({
    title: 'Who are you?',
    body: `<p>This page was shared with some people only.</p>${form(
      accounts
        .map(
          ({ id, name, email }) =>
            `<button name="account" value="${escapeHtml(id)}"><b>${escapeHtml(name)}</b><span>${escapeHtml(email)}</span></button>`,
        )
        .join(''),
    )}`,
  })

/**
 * The field's name has to match what the POST route reads from the form; isWrong changes the
 * sentence alone.
 */
export const passwordPage = (isWrong: boolean): string =>
  roomPage({
    title: 'A password, please',
    body: `<p>${isWrong ? 'That was not it.' : 'Whoever sent you the link knows it.'}</p>${form(
      '<label>Password<input name="password" type="password" required autofocus></label><button class="primary">Open</button>',
    )}`,
  })

/**
 * Names the account that was turned away. The link adds ?who, which brings up the list of accounts
 * again.
 */
export const refusedPage = ({ name, email }: Account): string =>
  roomPage({
    title: 'Not shared with you',
    body: `<p>${escapeHtml(name)} (${escapeHtml(email)}) can’t open this page. Ask whoever sent you the link.</p><p><a href="?who">Somebody else</a></p>`,
  })

export const gonePage = (): string =>
  roomPage({
    title: 'Nothing here',
    body: '<p>This page was never shared, or is not any more.</p>',
  })
