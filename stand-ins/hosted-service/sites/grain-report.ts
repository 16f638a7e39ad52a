/*
 * Serves two pages of a made-up newspaper: a front page of fixed text and a table of market prices
 * drawn from the shared list of flours. Both go through the local page helper, which gives them
 * the same name and navigation.
 */
import { route } from '../../../node/http/router'
import { FLOURS } from './goods'
import { fields, perKilo, sitePage } from './page'

const page = (title: string, body: string) =>
  sitePage({
    site: 'grain-report',
    name: 'The Grain Report',
    title,
    places: { '/': 'This week', '/prices': 'Prices' },
    body,
  })

/** A newspaper for bakers, open to everybody. */
export const grainReport = [
  route('GET /', () =>
    page(
      'The Grain Report',
      `<h1>A dry autumn leaves rye dear, and wheat calm</h1>
<p class="lead">Mills pay a fifth more for rye than in January. Those who bake with it should ask for a second offer.</p>
${fields('#f3d9b1', '#e07a3f', '#b98a3e', '#d9b36c')}
<p>The harvest was small, not poor: what came in is dry and keeps well. Spelt hardly moved.</p>
<p><a href="/prices">Wholesale prices of this week</a></p>`,
    ),
  ),
  route('GET /prices', () => {
    // Built anew for each request from the market price alone; the mills' own prices stay out, so
    // rye shows as "€ 1.02".
    const rows = FLOURS.map(
      ({ name, market }) => `<tr><td>${name}</td><td>${perKilo(market)}</td></tr>`,
    )
    return page(
      'Wholesale prices · The Grain Report',
      `<h1>Wholesale prices</h1><p class="lead">What bakeries paid this week, for half a tonne or more.</p>
<table><tr><th>Flour</th><th>A kilo</th></tr>${rows.join('')}</table>`,
    )
  }),
]
