import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import script from './picker-widget.js?raw'

/** The script with which a page gets the widget for choosing files. */
export const pickerRoutes = (base: string): readonly Route[] => [
  route(`GET /${base.slice(1)}/js/api.js`, () => ({
    kind: 'bytes',
    body: script,
    type: 'text/javascript; charset=utf-8',
  })),
]
