import { asText } from '../../../shared/json'
import { imageReply, isImageName, nameOfImage, NO_PICTURE } from '../../comments/images'
import { commentRoutes } from '../../comments/routes'
import type { Call } from '../../../node/http/calls'
import { notFound } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { json } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import { readUploads } from '../../../node/http/uploads'
import type { CommentStore } from '../../publishing/comment-store'
import type { HostedPages } from '../../publishing/hosted-pages'
import { isShared } from '../../store/shared-pages'
import type { Artifact } from '../../store/artifacts'
import type { Stores } from '../../stores'

const AT = '/artifact-comments/{kind}/{id}' as const
const IMAGES = '/artifacts/workspace/{project}/{id}/comment-images' as const

/** Comments on an artifact: here while it is nobody else's, and with its page once it is shared. */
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
  const passOn = (
    artifact: Artifact,
    { method, parts }: Route,
    call: Call,
  ): Promise<Reply> | Reply => {
    const rest = parts
      .slice(3)
      .map((part) => (part.startsWith('{') ? (call.params[part.slice(1, -1)] ?? '') : part))
      .map(encodeURIComponent)
      .join('/')
    const path = `/v1/publications/${artifact.id}/comments/${rest}?${call.query.toString()}`
    return rest === 'stream' ? hosted.follow(call, path) : hosted.pass(call, method, path)
  }
  return [
    ...own.map((one) => ({
      ...one,
      // What is said while it moves to others, or back, waits until it has arrived.
      handler: (call: Call) =>
        hosted.inTurn(artifactOf(call)?.id ?? '', async () => {
          const artifact = shared(call)
          return artifact ? passOn(artifact, one, call) : one.handler(call)
        }),
    })),
    route(`POST ${IMAGES}`, async (call) => {
      const artifact = artifactOf(call)
      if (!artifact) return notFound('This artifact')
      if (shared(call)) return hosted.pass(call, 'POST', `/v1/publications/${artifact.id}/images`)
      const [image] = await readUploads(call, 'file')
      const id = image && nameOfImage(image)
      if (!id) return NO_PICTURE
      await comments.saveImage(artifact, id, image.bytes)
      return json({ id })
    }),
    route(`GET ${IMAGES}/{image}`, async (call) => {
      const artifact = artifactOf(call)
      const { image = '' } = call.params
      if (!artifact || !isImageName(image)) return notFound('This image')
      if (shared(call)) {
        return hosted.pass(call, 'GET', `/v1/publications/${artifact.id}/images/${image}`)
      }
      const bytes = await comments.image(artifact, image)
      return bytes ? imageReply(image, bytes) : notFound('This image')
    }),
  ]
}
