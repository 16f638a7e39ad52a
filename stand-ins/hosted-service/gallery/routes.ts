/*
 * Serves the gallery over a single route that chooses by file name among the manifest, the sample
 * sales and the pictures.
 */
import { notFound } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { askedLocale, speakerOf } from '../../../local-server/speak'
import { MANIFEST, PICTURES, SAMPLE_SALES } from './examples'

/** The app's page has another origin. */
const FOR_PAGES = { 'Access-Control-Allow-Origin': '*' }

const told = (body: string, type: string): Reply => ({
  kind: 'bytes',
  body,
  type: `${type}; charset=utf-8`,
  headers: FOR_PAGES,
})

/** The console's gallery of examples. */
export const galleryRoutes = [
  route('GET /gallery-examples/{file}', ({ params: { file = '' }, headers }) => {
    if (file === 'manifest.json') {
      const say = speakerOf(askedLocale(headers['accept-language']))
      // JSON.stringify calls this for each value at every depth, so strings in nested blocks are
      // translated too. The names of the fields stay as they are.
      const inWords = (_: string, value: unknown) =>
        typeof value === 'string' ? say(value) : value
      return told(JSON.stringify(MANIFEST, inWords), 'application/json')
    }
    if (file === 'garden-centre.csv') return told(SAMPLE_SALES, 'text/csv')
    // The ending is cut off because the pictures are kept without it.
    const picture = PICTURES[file.replace(/\.svg$/, '')]
    return picture ? told(picture, 'image/svg+xml') : notFound('This example')
  }),
]
