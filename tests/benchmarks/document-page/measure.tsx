/*
 * Times a document of a given number of blocks in DocBody, then the same markup set as bare HTML,
 * so that the two can be set side by side. The session runs on stubs that answer from memory. One
 * holder element serves both halves in turn: the last React mount is typed into and ticked, its
 * markup is copied, and only then is it unmounted to make room for the plain page.
 */
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { DocBody } from '../../../renderer/brisel/documents/body/DocBody'
import { DocSession } from '../../../renderer/brisel/documents/store/session'
import { useStore } from '../../../renderer/lib/store'
import type { DocBlock, DocRecord } from '../../../shared/documents/document'
import { createBlock } from '../../../shared/documents/new-block'

const KEYS = 150
const ROUNDS = 12
const TICKS = 20

/** A report as people write one: mostly text, some lists, a heading now and then. */
const reportOf = (count: number): readonly DocBlock[] =>
  Array.from({ length: count }, (_, at) => {
    // Block 23, for example, is a bullet that loses 5 customers, since 23 % 10 is 3 and 23 % 9 is
    // 5.
    const text = `In week ${at} the **Team** plan lost ${at % 9} customers; most notes name the seats, and \`${at}\` of them the price.`
    if (at % 10 === 0) return createBlock('heading', { text: `Week ${at}` })
    // Every second task is done: blocks 1, 21 and 41 are, 11 and 31 are not.
    if (at % 10 === 1) return createBlock('task', { text, done: at % 20 === 1 })
    return createBlock(at % 10 < 4 ? 'bullet' : 'paragraph', { text })
  })

const timeOf = (change: () => void): number => {
  const start = performance.now()
  change()
  // Asking for a size makes the browser work out styles and layout now, so their cost falls inside
  // the measured time. Painting is not part of it.
  document.body.getBoundingClientRect()
  return performance.now() - start
}

function Page({ session }: { readonly session: DocSession }) {
  const { doc } = useStore(session.state)
  const [tab] = doc?.tabs ?? []
  // Without a loaded document nothing is drawn, which is why openSession waits before anything is
  // measured.
  if (!doc || !tab) return null
  return <DocBody doc={doc} tab={tab} editable apply={session.apply} />
}

async function openSession(doc: DocRecord): Promise<DocSession> {
  const session = new DocSession(
    {
      fetchDoc: () => Promise.resolve({ doc, capabilities: null, card: null }),
      followDoc: () => () => undefined,
      // Nothing is answered: what counts is what shows at once.
      postDocOps: () => new Promise(() => undefined),
      fetchDocVersion: () => Promise.resolve(doc),
    },
    () => ({ keep: () => undefined, takeOver: () => Promise.resolve([]) }),
  )
  session.open()
  // Leaves time for the fetched document, which is a promise even here, to reach the state of the
  // session.
  await new Promise((resolve) => setTimeout(resolve, 20))
  return session
}

/** Each letter of a sentence, typed into an element in the middle of the page. */
function typeInto(element: HTMLElement | null | undefined): readonly number[] {
  // execCommand writes at the caret, so the element needs the focus first. Scrolling is done
  // before the clock starts.
  element?.focus()
  element?.scrollIntoView({ block: 'center' })
  return Array.from({ length: KEYS }, () =>
    timeOf(() => document.execCommand('insertText', false, 'a')),
  )
}

/** A change is over sooner than the clock can tell: many are timed together. */
function tickBoxes(page: HTMLElement): number {
  const boxes = page.querySelectorAll<HTMLElement>('.doc-task-box')
  const tickMany = () => {
    for (let at = 0; at < TICKS; at++) {
      // The index goes round: with 3 boxes, the 20 clicks hit 0, 1, 2, 0 and so on. flushSync has
      // React finish each click before the layout is read.
      flushSync(() => boxes[at % boxes.length]?.click())
      document.body.getBoundingClientRect()
    }
  }
  // The quickest of the rounds is the least disturbed one. Divided by TICKS, it is the time of a
  // single click in milliseconds.
  return Math.min(...Array.from({ length: ROUNDS }, () => timeOf(tickMany))) / TICKS
}

/** What a document of so many blocks costs, beside the same markup as a bare page. */
export async function measure(count: number) {
  const holder = document.body.appendChild(document.createElement('div'))
  const tab = { id: 't', title: 'Report', blocks: reportOf(count) }
  const session = await openSession({ title: 'Report', rev: 1, tabs: [tab] })
  const openings = Array.from({ length: ROUNDS }, () => {
    const root: Root = createRoot(holder)
    const ms = timeOf(() => flushSync(() => root.render(<Page session={session} />)))
    flushSync(() => root.unmount())
    return ms
  })
  const root = createRoot(holder)
  flushSync(() => root.render(<Page session={session} />))
  const middle = '.doc-editable[data-block]'
  const fields = holder.querySelectorAll<HTMLElement>(middle)
  const keys = typeInto(fields[Math.floor(fields.length / 2)])
  const tick = tickBoxes(holder)
  // Taken while React still holds the page, and after the typing, so the plain page starts with
  // the same letters in the same field.
  const markup = holder.innerHTML
  flushSync(() => root.unmount())

  const plainOpenings = Array.from({ length: ROUNDS }, () => {
    // The old content goes before the clock starts, so clearing it is not counted as opening.
    holder.replaceChildren()
    return timeOf(() => {
      holder.innerHTML = markup
    })
  })
  const plainFields = holder.querySelectorAll<HTMLElement>(middle)
  const plainKeys = typeInto(plainFields[Math.floor(plainFields.length / 2)])
  holder.remove()
  session.close()
  return {
    open: Math.min(...openings),
    plainOpen: Math.min(...plainOpenings),
    keys,
    plainKeys,
    tick,
  }
}
