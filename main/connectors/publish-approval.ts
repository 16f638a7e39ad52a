import type { PostResult, PublishOptions } from '../../shared/ipc-records'
import { asList, asRecord, isRecord, isText } from '../../shared/json'
import { postWithAppSecret } from './app-secret-post'

const ROUTES = { publish: '/publish', update: '/publish/update' } as const

const refuse = (reason: string): PostResult => ({ ok: false, reason })

/** Publishes a file together with what opens the connections that the person approved for it. */
export async function publishWithApproval(
  { kind, path, access, approvedDatasources: approved }: PublishOptions,
  post = postWithAppSecret,
): Promise<PostResult> {
  if (!Object.hasOwn(ROUTES, kind)) return refuse('Unknown publish request.')
  if (!isText(path)) return refuse('An artifact path is required.')
  const connections = asList(approved).map((entry) => {
    const { engine, name } = asRecord(entry)
    return isText(engine) && isText(name) ? { engine, name } : null
  })
  if (connections.length === 0 || connections.includes(null)) {
    return refuse('No connections to approve.')
  }
  return post(ROUTES[kind], {
    path,
    ...(kind === 'publish' && isRecord(access) && { access }),
    approved_datasources: connections,
  })
}
