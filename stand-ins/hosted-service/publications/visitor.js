// Runs around a shared artifact: carries comments to and from its frame, and counts the time in it.
const base = location.pathname.replace(/\/$/, '')
/**
 * Inside a template the frame is inert and loads nothing until slot.replaceWith puts it into the
 * page, which leaves time to name it first.
 */
const slot = document.querySelector('template')
const frame = slot.content.querySelector('iframe')
/**
 * Missing for somebody who isn't signed in; then no comments are fetched.
 */
const button = document.querySelector('nav button')

// What a reader enters in the page stays in this browser. The page finds it in its frame's name.
const place = `kept ${base}`
const kept = (storage) => new Map(JSON.parse(storage.getItem(place) ?? '[]'))
const giveBack = (changes, isByPerson) =>
  frame.contentWindow.postMessage(
    { source: 'vekko-preview-parent', type: 'kept', changes, isByPerson },
    '*',
  )
/**
 * Changes are merged into what is stored, so names that aren't mentioned stay. With a=1 stored,
 * the changes [a, null] and [b, 2] leave b=2.
 */
function change(storage, changes) {
  if (changes.length === 0) return
  const content = kept(storage)
  for (const [name, value] of changes) {
    if (value === null) content.delete(name)
    else content.set(name, value)
  }
  storage.setItem(place, JSON.stringify([...content]))
}
function keep({ changes, session = [] }) {
  change(localStorage, changes)
  change(sessionStorage, session)
}
// Fires for changes made in other tabs and passes on the difference: from a=1, b=2 to a=1, c=3 the
// frame is told that b is null and c is 3. sessionStorage belongs to one tab and is left out.
addEventListener('storage', ({ key, oldValue, newValue, storageArea }) => {
  if (key !== place || storageArea !== localStorage) return
  const [before, now] = [oldValue, newValue].map((text) => new Map(JSON.parse(text ?? '[]')))
  const names = new Set([...before.keys(), ...now.keys()])
  const changed = [...names].filter((name) => before.get(name) !== now.get(name))
  giveBack(
    changed.map((name) => [name, now.get(name) ?? null]),
    true,
  )
})
// Has to be set before the frame enters the page, since its window takes its name when it is
// created.
frame.name = `brisel-kept:${JSON.stringify({
  local: [...kept(localStorage)],
  session: [...kept(sessionStorage)],
})}`
slot.replaceWith(frame)

const texts = Object.fromEntries(
  [...document.querySelectorAll('dd')].map(({ dataset, textContent }) => [
    dataset.name,
    textContent,
  ]),
)
const say = (message) =>
  frame.contentWindow.postMessage({ source: 'vekko-comments', ...message }, '*')
/**
 * The error's message is what the reader gets to see: a status below 500 says that commenting is
 * closed, a higher one that it may be tried again.
 */
const answered = async (asked) => {
  const response = await asked
  if (!response.ok) throw new Error(response.status < 500 ? texts.closed : texts.failed)
  return response
}
const ask = async (method, path, body) => {
  const asked = fetch(`${base}/comments${path}`, {
    method,
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
  })
  return (await answered(asked)).json()
}

// Pictures travel in the text of a comment, by their names.
const PICTURE = /\(brisel-image:([\da-f]{32}\.[a-z]+)\)/g
/**
 * Uploads one picture and gives back the text that stands for it. A comment waits for its uploads,
 * so one that fails keeps the comment from being sent.
 */
async function sendPicture(image) {
  const body = new FormData()
  body.append('file', image, 'image')
  const { id } = await (await answered(fetch(`${base}/images`, { method: 'POST', body }))).json()
  return `![image](brisel-image:${id})`
}
const withPictures = async (text, images = []) =>
  [text.trim(), (await Promise.all(images.map(sendPicture))).join('\n')]
    .filter(Boolean)
    .join('\n\n')
/**
 * Pictures that the frame has or is about to get. An id is removed when fetching fails, so a later
 * list can ask for it again.
 */
const sent = new Set()
async function showPicture(id) {
  if (sent.has(id)) return
  sent.add(id)
  const response = await answered(fetch(`${base}/images/${id}`)).catch(() => sent.delete(id))
  if (response instanceof Response) say({ type: 'images', images: { [id]: await response.blob() } })
}

const seconds = (time) => Math.floor(Date.parse(time) / 1000) || 0
const said = ({ id, text, author, created_at, edited_at }) => ({
  id,
  text,
  author: author.email,
  author_user_id: author.user_id,
  created_at: seconds(created_at),
  edited_at,
})
/**
 * The last list sent, as JSON. An equal answer sends nothing to the frame, and emptying this makes
 * the next refresh send the list again.
 */
let shown = ''
async function refresh() {
  const { threads, viewer } = await ask('GET', '/threads?status=all')
  const comments = threads
    .filter(({ status }) => status !== 'dismissed')
    .map(({ id, selector, status, created_at, payload }) => ({
      ...said({ ...payload, id, created_at }),
      selector,
      status,
      replies: payload.replies.map(said),
    }))
  const now = JSON.stringify(comments)
  if (now === shown) return
  shown = now
  say({ type: 'list', comments, viewer, texts })
  for (const [, id] of now.matchAll(PICTURE)) void showPicture(id)
}

/**
 * Turns the type of a message from the frame into method, path and body for ask. Types without an
 * entry, such as mode and ready, send no request.
 */
const ROUTES = {
  create: ({ selector }, text) => ['POST', '/threads', { selector: selector || null, text }],
  reply: ({ id }, text) => ['POST', `/threads/${id}/replies`, { text }],
  status: ({ id, status }) => ['POST', `/threads/${id}/status`, { status }],
  edit: ({ id }, text) => ['PATCH', `/threads/${id}`, { text }],
  'edit-reply': ({ id, replyId }, text) => ['PATCH', `/threads/${id}/replies/${replyId}`, { text }],
  'delete-reply': ({ id, replyId }) => ['DELETE', `/threads/${id}/replies/${replyId}`],
  delete: ({ id }) => ['DELETE', `/threads/${id}`],
}

const opened = Date.now()
let visit = ''
let time = { seconds: 0, sections: [] }
async function count() {
  // The spread comes last: until the frame first reports its reading, the 0 seconds in time
  // replace those on the clock. Afterwards time holds sections alone, so 12.5 seconds after
  // opening are sent as 12.5.
  const body = JSON.stringify({ visit, seconds: (Date.now() - opened) / 1000, ...time })
  // keepalive lets the count from pagehide finish while the tab closes.
  const response = await fetch(`${base}/visits`, { method: 'POST', body, keepalive: true })
  if (response.ok) visit = (await response.json()).id
}

/** Somebody may press before the page listens. */
let isWanted = false
addEventListener('message', async ({ source, data, ports: [lastWords] }) => {
  if (source !== frame.contentWindow) return
  if (data?.source === 'vekko-preview' && data.type === 'kept') keep(data)
  // What the page saves while its tab closes comes too late by any other way.
  if (lastWords) lastWords.onmessage = (event) => keep(event.data)
  if (data?.source === 'reading') time = { sections: data.sections }
  if (data?.source !== 'vekko-comments') return
  if (data.type === 'mode') {
    isWanted = data.active
    button?.setAttribute('aria-pressed', String(data.active))
  }
  // A page that has just loaded has no list and no pictures, so both records are cleared before
  // the refresh below, and a press that came too early is repeated.
  if (data.type === 'ready') {
    shown = ''
    sent.clear()
    if (isWanted) say({ type: 'enter-mode' })
  }
  const route = ROUTES[data.type]
  if (route) {
    const sending = withPictures(data.text ?? '', data.images).then((text) =>
      ask(...route(data, text)),
    )
    say({
      type: 'sent',
      ...(await sending.then(
        () => ({ isTaken: true }),
        // Without an answer the browser has words of its own, which nobody else knows.
        ({ name, message }) => ({
          isTaken: false,
          reason: name === 'TypeError' ? texts.failed : message,
        }),
      )),
    })
  }
  if (button && (route || data.type === 'ready')) await refresh().catch(() => {})
})
// Asks the frame to change its mode; the button's look follows when the frame answers with a mode
// message.
button?.addEventListener('click', () => {
  const isOn = button.getAttribute('aria-pressed') === 'true'
  isWanted = !isOn
  say({ type: isOn ? 'exit-mode' : 'enter-mode' })
})
if (button) setInterval(() => void refresh().catch(() => {}), 2000)
void count()
setInterval(() => void count(), 3000)
addEventListener('pagehide', () => void count())
