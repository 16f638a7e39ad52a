import { json } from '../../node/http/replies'
import { route } from '../../node/http/router'

/**
 * Lists that screens ask for on their way, and that stay empty here. What would fill them has no
 * route, so the screens learn that it is not offered.
 */
export const emptyListRoutes = [route('GET /publish/datasources', () => json({ pending: [] }))]
