import { asRecord, asText, type JsonRecord, recordsOf } from '../../../shared/json'
import { showImage, takeImage } from '../../comments/images'
import { commentRoutes } from '../../comments/routes'
import type { Call } from '../../../node/http/calls'
import { notFound } from '../../../node/http/replies'
import type { EventChannel, Reply } from '../../../node/http/replies'
import { json } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import type { CommentStore } from '../../publishing/comment-store'
import type { HostedPages } from '../../publishing/hosted-pages'
import { isShared } from '../../store/shared-pages'
import type { Artifact } from '../../store/artifacts'
import type { Stores } from '../../stores'

const AT = '/artifact-comments/{kind}/{id}' as const
const IMAGES = '/artifacts/workspace/{project}/{id}/comment-images' as const

/**
 * Comments on an artifact: here while it is nobody else's, and with its page once it is shared. What
 * was said before stays here. Its owner sees both as one list.
 */
export function artifactCommentRoutes(
  stores: Stores,
  hosted: HostedPages,
  comments: CommentStore,
): readonly Route[] {
  const { artifacts, sharedPages } = stores
  const artifactOf = ({ params }: Call) => artifacts.find(params.id ?? '')
  const author = ({ headers }: Call) =>
    comments.author(asText(headers['x-verdile-authorization']) || stores.hosted.value())
  const own = commentRoutes(AT, async (call) => {
    const artifact = artifactOf(call)
    return artifact
      ? {
          author: await author(call),
          role: 'owner',
          threads: comments.of(artifact),
          canAddressWithAgent: true,
        }
      : notFound('This artifact')
  })
  const shared = (call: Call): Artifact | null => {
    const artifact = artifactOf(call)
    return artifact && isShared(sharedPages, artifact) ? artifact : null
  }
  const askBoth = async (artifact: Artifact, one: Route, call: Call): Promise<Reply> => {
    const { method, parts } = one
    const rest = parts
      .slice(3)
      .map((part) => (part.startsWith('{') ? (call.params[part.slice(1, -1)] ?? '') : part))
      .map(encodeURIComponent)
      .join('/')
    const path = `/v1/publications/${artifact.id}/comments/${rest}?${call.query.toString()}`
    const here = comments.of(artifact)
    if (here.get(call.params.thread ?? '')) return one.handler(call)
    if (rest === 'stream') {
      const there = hosted.follow(call, path)
      return bothStreams(there, (channel) => here.follow(channel, call.query.get('since') ?? ''))
    }
    if (rest === 'read') await one.handler(call)
    if (rest !== 'threads' || method !== 'GET') return hosted.pass(call, method, path)
    const [own, answer] = [await one.handler(call), await hosted.ask(call, method, path)]
    return answer.ok ? json(bothLists(own, answer.body)) : answer.reply
  }
  return [
    ...own.map((one) => ({
      ...one,
      // What is said while it moves to others, or back, waits until it has arrived.
      handler: (call: Call) =>
        hosted.inTurn(artifactOf(call)?.id ?? '', async () => {
          const artifact = shared(call)
          return artifact ? askBoth(artifact, one, call) : one.handler(call)
        }),
    })),
    route(`POST ${IMAGES}`, async (call) => {
      const artifact = artifactOf(call)
      if (!artifact) return notFound('This artifact')
      if (shared(call)) return hosted.pass(call, 'POST', `/v1/publications/${artifact.id}/images`)
      return takeImage(call, (id, bytes) => comments.saveImage(artifact, id, bytes))
    }),
    route(`GET ${IMAGES}/{image}`, async (call) => {
      const artifact = artifactOf(call)
      if (!artifact) return notFound('This image')
      const own = await showImage(call, (id) => comments.image(artifact, id))
      if (own.kind === 'bytes' || !shared(call)) return own
      const image = encodeURIComponent(call.params.image ?? '')
      return hosted.pass(call, 'GET', `/v1/publications/${artifact.id}/images/${image}`)
    }),
  ]
}

function bothLists(own: Reply, there: JsonRecord): JsonRecord {
  const here = own.kind === 'json' ? asRecord(own.body) : {}
  const threads = [...recordsOf(here.threads), ...recordsOf(there.threads)]
  return {
    ...there,
    threads: threads.toSorted((a, b) => asText(a.created_at).localeCompare(asText(b.created_at))),
    unreadCount: Number(here.unreadCount) + Number(there.unreadCount),
  }
}

const bothStreams = (there: Reply, follow: (channel: EventChannel) => () => void): Reply =>
  there.kind === 'events'
    ? {
        kind: 'events',
        open(channel) {
          const ends = [follow(channel), there.open(channel)]
          return () => ends.forEach((end) => end())
        },
      }
    : there
