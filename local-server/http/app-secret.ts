import { asText } from '../../shared/json'
import { refuse } from '../../node/http/replies'
import { route, type Handler, type Route } from '../../node/http/router'
import { isSameSecret } from '../../node/same-secret'

/** Makes routes that answer the app's main process alone. */
export const routesWith =
  (appSecret: string) =>
  (pattern: Parameters<typeof route>[0], handler: Handler): Route =>
    route(pattern, (call) =>
      isSameSecret(asText(call.headers['x-brisel-app-secret']), appSecret)
        ? handler(call)
        : refuse(403, 'Only the app itself may do this.', 'forbidden'),
    )
