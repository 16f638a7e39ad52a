/** Goes into a page that people may comment on. */
import { startComments } from './comments/layer'

if (parent !== window) startComments()
