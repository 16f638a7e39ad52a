import { asText, type JsonRecord, textOrNull, trimmed } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Author, Thread, Threads } from './threads'

/** Who asks, and what they may do with what others wrote. */
export interface Reader {
  readonly author: Author
  readonly role: 'owner' | 'reviewer'
  readonly threads: Threads
  readonly canAddressWithAgent: boolean
}

type Admit = (call: Call) => Promise<Reader | Reply> | Reader | Reply

const isReply = (value: Reader | Reply): value is Reply => 'kind' in value

/** The comments of one thing, below any address. */
export function commentRoutes(at: `/${string}`, admit: Admit) {
  const reading =
    (act: (reader: Reader, call: Call) => Promise<Reply> | Reply) =>
    async (call: Call): Promise<Reply> => {
      const reader = await admit(call)
      return isReply(reader) ? reader : act(reader, call)
    }
  type ActOnThread = (
    reader: Reader,
    thread: Thread,
    body: JsonRecord,
    reply: string,
  ) => Promise<Reply>
  const onThread = (act: ActOnThread) => async (call: Call) => {
    // Others write while this is heard: what they wrote is there before it changes anything.
    const body = await call.json()
    const { thread: id = '', reply = '' } = call.params
    return reading(async (reader) => {
      const thread = reader.threads.get(id)
      return thread ? act(reader, thread, body, reply) : notFound('This comment')
    })(call)
  }
  const onOwnThread = (act: ActOnThread) =>
    onThread(async (reader, thread, ...said) =>
      thread.payload.author.user_id === reader.author.user_id
        ? act(reader, thread, ...said)
        : refuse(403, 'Only the person who wrote a comment can change it.'),
    )
  const wordsIn = (body: JsonRecord) => trimmed(body.text)
  const needsWords = refuse(400, 'A comment needs words.')

  return [
    route(
      `GET ${at}/threads`,
      reading(({ threads, author, role, canAddressWithAgent }, { query }) => {
        const status = query.get('status') ?? 'open'
        return json({
          threads: threads.all().filter((one) => status === 'all' || one.status === status),
          viewer: { ...author, role },
          capabilities: { canResolve: role === 'owner', canAddressWithAgent },
          unreadCount: threads.unread(author.user_id),
        })
      }),
    ),
    route(
      `GET ${at}/stream`,
      reading(({ threads }, { query }) => ({
        kind: 'events',
        open: (channel) => threads.follow(channel, query.get('since') ?? ''),
      })),
    ),
    route(
      `POST ${at}/read`,
      reading(async ({ threads, author }) => {
        await threads.markRead(author.user_id)
        return json({ ok: true })
      }),
    ),
    route(
      `POST ${at}/threads`,
      reading(async ({ threads, author }, call) => {
        const { selector = null, text: words, kind, revisionId } = await call.json()
        if (!trimmed(words)) return needsWords
        return json(
          await threads.create(author, {
            selector,
            text: trimmed(words),
            kind: asText(kind) || 'review',
            revisionId: textOrNull(revisionId),
          }),
        )
      }),
    ),
    route(
      `POST ${at}/threads/{thread}/replies`,
      onThread(async ({ threads, author, role }, thread, body) => {
        const words = wordsIn(body)
        // What its owner adds to a comment that they have resolved is no news to them.
        const isNews = role !== 'owner'
        return words ? json(await threads.reply(thread, author, words, isNews)) : needsWords
      }),
    ),
    route(
      `POST ${at}/threads/{thread}/status`,
      onThread(async ({ threads, author, role }, thread, { status }) => {
        if (role !== 'owner') return refuse(403, 'Only the owner can resolve comments.')
        return json(await threads.setStatus(thread, author, asText(status)))
      }),
    ),
    route(
      `PATCH ${at}/threads/{thread}`,
      onOwnThread(async ({ threads }, thread, body) => {
        const words = wordsIn(body)
        return words ? json(await threads.edit(thread, words)) : needsWords
      }),
    ),
    route(
      `DELETE ${at}/threads/{thread}`,
      onOwnThread(async ({ threads }, thread) => {
        await threads.remove(thread)
        return json({ status: 'deleted' })
      }),
    ),
    route(
      `PATCH ${at}/threads/{thread}/replies/{reply}`,
      onThread(async ({ threads, author }, thread, body, reply) => {
        const words = wordsIn(body)
        if (!isOwnReply(thread, reply, author)) return refuse(403, 'This is not your reply.')
        return words ? json(await threads.editReply(thread, author, reply, words)) : needsWords
      }),
    ),
    route(
      `DELETE ${at}/threads/{thread}/replies/{reply}`,
      onThread(async ({ threads, author }, thread, _, reply) =>
        isOwnReply(thread, reply, author)
          ? json(await threads.removeReply(thread, author, reply))
          : refuse(403, 'This is not your reply.'),
      ),
    ),
  ]
}

const isOwnReply = ({ payload }: Thread, id: string, { user_id }: Author) =>
  payload.replies.some((reply) => reply.id === id && reply.author.user_id === user_id)
