import { asText } from '../../../shared/json'
import { json } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { HostedPages } from '../../publishing/hosted-pages'
import type { Stores } from '../../stores'

const MOST = 40
const READ_TOGETHER = 50

/** Looks through names first and then through what was said, the newest task first. */
export const searchRoutes = (
  { conversations, projects, artifacts, schedules }: Stores,
  hosted: HostedPages,
) => [
  route('GET /search', async (call) => {
    const { query } = call
    const wanted = fold(query.get('q') ?? '').trim()
    if (wanted === '') return json({ results: [] })
    const has = (value: string) => fold(value).includes(wanted)
    const tasks = conversations.list().filter((task) => !projects.of(task).isHidden)
    const named = tasks.filter(({ title }) => has(title))
    const results = [
      ...named.map((task) => ({
        type: 'task',
        id: task.id,
        title: task.title,
        subtitle: projects.of(task).name,
      })),
      ...projects
        .list()
        .filter(({ name }) => has(name))
        .map(({ id, name }) => ({ type: 'project', id, title: name })),
      ...[...(await artifacts.list()), ...(await hosted.ofColleagues(call))]
        .filter(({ title }) => has(asText(title)))
        .map(({ id, title, projectName }) => ({
          type: 'artifact',
          id,
          title,
          subtitle: projectName,
        })),
      ...schedules
        .all()
        .filter(({ title, prompt }) => has(title) || has(prompt))
        .map(({ id, title }) => ({ type: 'schedule', id, title })),
    ]
    const others = tasks.filter((task) => !named.includes(task))
    for (let at = 0; at < others.length && results.length < MOST; at += READ_TOGETHER) {
      const read = others.slice(at, at + READ_TOGETHER).map(async ({ id, title }) => {
        const messages = await conversations.messages(id).all()
        const hit = messages.map(({ content }) => content.replaceAll(FORM, ' ')).find(has)
        return hit ? [{ type: 'task', id, title, subtitle: excerpt(hit, wanted) }] : []
      })
      results.push(...(await Promise.all(read)).flat())
    }
    return json({ results: results.slice(0, MOST) })
  }),
]

/** Letter case and accents do not count. */
const fold = (value: string) => value.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase()

const LENGTH = 90

/** The words around what was looked for. */
export function excerpt(content: string, wanted: string) {
  const prose = plainWords(content.replaceAll(CODE_BLOCK, ' '))
  const line = fold(prose).includes(wanted) ? prose : plainWords(content)
  // A Korean letter stands as several in what is compared.
  const place = fold(line).normalize('NFC').indexOf(wanted.normalize('NFC'))
  const at = Math.max(0, place - 30)
  const end = at + LENGTH < line.length ? '…' : ''
  return `${at > 0 ? '…' : ''}${line.slice(at, at + LENGTH)}${end}`
}

// Each reads a text once, however long: a model may have written anything.
/** Its text is for the page, which draws the form. */
const FORM = /^ *(```|~~~)data-vault-form[\s\S]*?(?:^ *\1.*$|$(?![\s\S]))/gm
const CODE_BLOCK = /^ *(```|~~~)[\s\S]*?(?:^ *\1.*$|$(?![\s\S]))/gm
const TABLE_RULE = /^(?=[ |:-]*-{3})[ |:-]+$/gm
const LINK = /!?\[([^[\]]*)\]\([^()]*\)/g
const LINE_START = /^[^\S\r\n]*(?:#{1,6}|>|[*+-](?: \[[ x]\])?|\d+\.)\s+/gm

const plainWords = (markdown: string) =>
  markdown
    .replaceAll(TABLE_RULE, '')
    .replaceAll(LINK, '$1')
    .replaceAll(LINE_START, '')
    .replaceAll(/\*+|~~|`+|(?<!\w)_+|(?<!_)_+(?!\w)/g, '')
    .replaceAll(/[\s|]+/g, ' ')
    .trim()
