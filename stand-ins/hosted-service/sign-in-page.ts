import type { Account } from './accounts'

const escape = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')

/** Where the person says who they are. All that the app asked for travels along in the form. */
export function signInPage(
  request: URLSearchParams,
  accounts: readonly Account[],
  registering: boolean,
) {
  const hidden = [...request]
    .map(([name, value]) => `<input type="hidden" name="${escape(name)}" value="${escape(value)}">`)
    .join('')
  const known = accounts.map(
    ({ id, name, email }) =>
      `<button name="account" value="${escape(id)}"><b>${escape(name)}</b><span>${escape(email)}</span></button>`,
  )
  const form = `<label>Name<input name="name" required autocomplete="name"></label>
    <label>E-mail<input name="email" type="email" required autocomplete="email"></label>
    <button class="main">Create account</button>`
  const title = registering ? 'Create an account' : 'Who are you?'
  return `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title><style>
:root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: light-dark(#f4f3ef, #15181a) }
main { width: min(22rem, 90vw) }
h1 { font-size: 1.4rem; margin: 0 0 .3rem } p { color: light-dark(#66706e, #9aa5a2); margin: 0 0 1.4rem }
form { display: grid; gap: .6rem }
button { font: inherit; text-align: left; padding: .8rem 1rem; border-radius: 12px; cursor: pointer; border: 1px solid light-dark(#dedbd2, #343c40); background: light-dark(#fff, #1f2528); display: grid }
button:hover { border-color: #1f9cb0 } button:focus-visible { outline: 3px solid #1f9cb0; outline-offset: 2px }
button span { color: light-dark(#66706e, #9aa5a2); font-size: .9rem }
.main { background: #1f6f78; color: #fff; text-align: center; border: 0 }
label { display: grid; gap: .2rem; font-size: .9rem } input { font: inherit; padding: .6rem .8rem; border-radius: 10px; border: 1px solid light-dark(#cfccc3, #3b4448) }
</style></head><body><main><h1>${title}</h1>
<p>This is the service’s stand-in on your own machine. Nobody needs a password here.</p>
<form method="post" action="${registering ? 'registrations' : 'auth'}">${hidden}${registering ? form : known.join('')}</form>
</main></body></html>`
}
