/*
 * Serves a mill whose trade prices, as a page and as a table, are shown to browsers that carry its
 * cookie; others are sent to the sign-in form. A filled-in form sets the cookie and leads to the
 * prices, and signing out clears it and leads home. The server holds no list of sessions, so the
 * cookie alone carries the state and outlasts a restart.
 */
import { randomBytes } from 'node:crypto'
import { escapeHtml } from '../../../shared/text/escape-html'
import { formOf } from '../../../node/http/calls'
import type { Call } from '../../../node/http/calls'
import { route } from '../../../node/http/router'
import { FLOURS } from './goods'
import { fields, perKilo, priceList, redirectTo, sitePage } from './page'

const COOKIE = 'koppel'
/**
 * In seconds, as Max-Age counts: 30 × 86,400 = 2,592,000.
 */
const MONTH_S = 30 * 86_400

const page = (title: string, body: string) =>
  sitePage({
    site: 'koppel-mill',
    name: 'Koppel Mill',
    title: `${title} · Koppel Mill`,
    places: { '/': 'The mill', '/trade': 'Trade prices' },
    body,
  })

/** Whoever has signed in here has a cookie, and nothing is kept of what they typed. */
const isKnown = ({ headers }: Call) =>
  new RegExp(`(?:^|; )${COOKIE}=[\\w-]{20,}`).test(headers.cookie ?? '')

/** A mill that shows its prices to customers alone. */
export const koppelMill = [
  route('GET /', () =>
    page(
      'Welcome',
      `<h1>Stone-ground by the water since 1871</h1>
<p class="lead">We mill for bakeries. Prices are for customers, who sign in to see them.</p>
${fields('#cfe3e1', '#f0c878', '#3f7f7a', '#7fb0a6')}<p><a href="/trade">Trade prices</a></p>`,
    ),
  ),
  route('GET /trade', (call) => {
    // The table to save repeats this check, since its address can be opened without coming through
    // this page.
    if (!isKnown(call)) return redirectTo('/sign-in')
    const rows = FLOURS.map(
      ({ name, koppel }) => `<tr><td>${name}</td><td>${perKilo(koppel)}</td></tr>`,
    )
    return page(
      'Trade prices',
      `<h1>Trade prices</h1><p class="lead">For you as a customer, from half a tonne.</p>
<table><tr><th>Flour</th><th>A kilo</th></tr>${rows.join('')}</table>
<p><a href="/trade.csv">Save as a table</a></p><form method="post" action="/sign-out"><button>Sign out</button></form>`,
    )
  }),
  route('GET /trade.csv', (call) =>
    isKnown(call)
      ? priceList(
          'koppel-prices.csv',
          FLOURS.map(({ name, koppel }) => [name, koppel]),
        )
      : redirectTo('/sign-in'),
  ),
  route('GET /sign-in', ({ query }) =>
    page(
      'Sign in',
      `<h1>For our customers</h1>${query.has('again') ? '<p class="note">Please fill in both.</p>' : ''}
<form class="tall" method="post"><label>Email<input name="email" type="email" autocomplete="username" value="${escapeHtml(query.get('email') ?? '')}" required></label>
<label>Password<input name="password" type="password" autocomplete="current-password" required></label><button>Sign in</button></form>
<p>This is practice: any email and any password will do.</p>`,
    ),
  ),
  route('POST /sign-in', async (call) => {
    const form = await formOf(call)
    // The browser's own check of required fields can be passed by, so it is repeated here; "again"
    // makes the form show its note.
    if (!form.get('email') || !form.get('password')) return redirectTo('/sign-in?again')
    // 18 bytes become 24 characters of base64url, all of which isKnown's pattern accepts. It asks
    // for at least 20, so fewer than 15 bytes would give a cookie that is never recognised.
    const key = randomBytes(18).toString('base64url')
    const cookie = `${COOKIE}=${key}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${MONTH_S}`
    return redirectTo('/trade', { 'Set-Cookie': cookie })
  }),
  route('POST /sign-out', () => redirectTo('/', { 'Set-Cookie': `${COOKIE}=; Path=/; Max-Age=0` })),
]
