import { escapeHtml } from '../../shared/text/escape-html'
import { roomPage } from '../../shared/web-page/room-page'
import type { Account } from './accounts'
import { hiddenFields } from './hidden-fields'

/** Where the person says who they are. All that the app asked for travels along in the form. */
export function signInPage(
  request: URLSearchParams,
  accounts: readonly Account[],
  registering: boolean,
) {
  const known = accounts.map(
    ({ id, name, email }) =>
      `<button name="account" value="${escapeHtml(id)}"><b>${escapeHtml(name)}</b><span>${escapeHtml(email)}</span></button>`,
  )
  return roomPage({
    title: registering ? 'Create an account' : 'Sign in',
    body: `<p>— a practice account on this machine —</p>
<form method="post" action="${registering ? 'registrations' : 'auth'}">${hiddenFields(request)}${registering ? NEW_ACCOUNT : known.join('')}</form>
<p>This page stands in for the hosted service while you try the app. It asks for no password and sends no e-mail, and nothing leaves this machine.</p>`,
  })
}

/** Filled in already: nobody has to think up a name to try the app. */
const NEW_ACCOUNT = `<label>Name<input name="name" value="Alex Reed" required autocomplete="off"></label>
<label>E-mail<input name="email" type="email" value="alex@example.com" required autocomplete="off"></label>
<button class="primary">Create account</button>`
