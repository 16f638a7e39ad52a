/**
 * Keeps the versions of one page in a list and answers the editor's requests from it by replacing
 * window.fetch. Reads give the newest version with all revisions, and a PUT adds one if it was
 * based on the newest. The write function adds a version without that check.
 */
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

/** The local server's part for one page, in the window itself. */
export function startPageServer(content: string) {
  const versions = [content]
  // The id counts from 0 and the number from 1: the second version has id "1" and number 2.
  const revision = (at: number) => ({ id: String(at), number: at + 1, content: versions[at] })
  const source = () => ({
    path: 'index.html',
    content: versions.at(-1),
    revision: revision(versions.length - 1),
    revisions: versions.map((_, at) => revision(at)).toReversed(),
  })
  window.fetch = async (input, request) => {
    const { pathname } = new URL(
      input instanceof Request ? input.url : String(input),
      location.href,
    )
    if (pathname.endsWith('/page-content')) return json({ content: [] })
    if (pathname.endsWith('/revisions')) return json({ revisions: source().revisions })
    const [, id] = /\/revisions\/(\d+)$/.exec(pathname) ?? []
    if (id !== undefined) return json(revision(Number(id)))
    if (request?.method === 'PUT') {
      const change = JSON.parse(request.body as string) as Record<string, string>
      const current = String(versions.length - 1)
      const detail = { currentRevision: current }
      // A change based on an older version is not stored. The answer names the current one.
      if (change['expectedRevisionId'] !== current) return json({ detail }, 409)
      // The new version is in the list before source is read below, so the answer already contains
      // it.
      versions.push(change['content'] ?? '')
    }
    return json(source())
  }
  return {
    saved: () => versions.at(-1),
    /** Another version, as the agent makes it. */
    write: (text: string) => versions.push(text),
  }
}
