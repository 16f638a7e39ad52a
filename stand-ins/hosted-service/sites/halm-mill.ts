/*
 * Serves a small flour shop: a searchable list, a price list to save, and an order form that posts
 * back to its own address. The choice travels from the list to the form in the query, and from the
 * form to the thank-you page in the body. No order is stored on the way.
 */
import { escapeHtml } from '../../../shared/text/escape-html'
import { formOf } from '../../../node/http/calls'
import { route } from '../../../node/http/router'
import { FLOURS, floursNamed } from './goods'
import { fields, perKilo, priceList, sitePage } from './page'

const page = (title: string, body: string) =>
  sitePage({
    site: 'halm-mill',
    name: 'Halm Mill',
    title: `${title} · Halm Mill`,
    places: { '/': 'Flour', '/price-list.csv': 'Price list' },
    body,
  })

/** A shop with prices for everybody. */
export const halmMill = [
  route('GET /', ({ query }) => {
    // Without a search this is empty, which lists all flours and also brings the picture and the
    // plain title.
    const words = query.get('q') ?? ''
    const found = floursNamed(words)
    const goods = found.map(
      ({ name, about, halm }) =>
        `<li><b>${name}</b><span>${about}</span><strong>${perKilo(halm)} a kilo</strong><a href="/order?flour=${encodeURIComponent(name)}">Choose ${name}</a></li>`,
    )
    // The title gets the words as typed because sitePage escapes it; the body is taken as HTML, so
    // the search field escapes them here.
    return page(
      words ? `“${words}”` : 'Flour',
      `<h1>Flour from the Halm valley</h1><p class="lead">Milled on Mondays, at your door by Thursday.</p>
${words ? '' : fields('#f4e3c4', '#d99a3d', '#9a7a3a', '#c9a961')}
<form role="search"><label>Search our flours<input type="search" name="q" value="${escapeHtml(words)}"></label><button>Search</button></form>
${found.length > 0 ? `<ul class="goods">${goods.join('')}</ul>` : '<p>We mill nothing of that name.</p>'}`,
    )
  }),
  route('GET /price-list.csv', () =>
    priceList(
      'halm-prices.csv',
      FLOURS.map(({ name, halm }) => [name, halm]),
    ),
  ),
  route('GET /order', ({ query }) =>
    page(
      'Order',
      `<h1>Your order</h1><p class="lead">You pay when the flour has come.</p>
<form class="tall" method="post"><label>Flour<input name="flour" value="${escapeHtml(query.get('flour') ?? '')}"></label>
<label>Kilos<input name="kilos" type="number" min="25" step="25" value="25"></label><button>Place order</button></form>`,
    ),
  ),
  route('POST /order', async (call) => {
    const form = await formOf(call)
    // Both end up in the HTML of the body, hence the escaping; a field that was not sent becomes
    // an empty text.
    const [flour, kilos] = ['flour', 'kilos'].map((name) => escapeHtml(form.get(name) ?? ''))
    return page(
      'Thank you',
      `<h1>Thank you</h1><p class="note">${kilos} kilos of ${flour} are on their way, in this practice shop.</p>`,
    )
  }),
]
