/*
 * Finds issues, pull requests and repositories through a person's connected accounts. Reading and
 * searching first settle on an account, keep to items of that account's provider, and shape them
 * with the same function, so both give the same fields. Each of the two is offered under two
 * paths, with and without a project, and behaves alike under both. Repositories come in numbered
 * pages instead.
 */
import { asText, type JsonRecord, trimmed } from '../../../shared/json'
import type { WorkItem } from '../../../shared/answers/coding/projects'
import type { Coding } from '../../coding/coding'
import { integrationOf, isProvider } from '../../coding/delivery/accounts'
import type { Account } from '../../coding/delivery/accounts'
import type { WorkItem as ForgeItem } from '../../practice/forge/work-items'
import { Refusal } from '../../workbench/refusal'
import { codingRoute, items } from './coding-route'
import type { Asked } from './coding-route'

/**
 * Both the default and the upper limit of a search.
 */
const MOST_FOUND = 50
const PAGE = 30

/** Issues and pull requests that tasks can be about, and the repositories of an account. */
export const workItemRoutes = (coding: Coding) => {
  const { accounts, forge, projects } = coding
  /** People look with all of their accounts, and give one to the project when they have found something. */
  const accountIn = ({ provider, connection_name: name }: JsonRecord) => {
    // Also narrows the provider's type, which the account lookup below relies on. The null there
    // stands for no project.
    if (!isProvider(provider)) throw new Refusal(400, 'This service has no issues here.')
    return accounts.use(null, provider, name)
  }

  async function read({ body }: Asked) {
    const account = accountIn(body)
    const item = forge.workItems.find(asText(body.url))
    // One comparison covers two cases: an address that leads to nothing gives undefined, and an
    // item of another service gives another provider.
    if (item?.provider !== account.provider) {
      throw new Refusal(404, `${account.label} can’t see this: is the link right?`)
    }
    // Renamed because body already means the body of the request here.
    const { body: words, comments } = item
    return { ...about(item, account), body: words, comments, attachments: [] }
  }

  async function search({ body }: Asked) {
    const account = accountIn(body)
    // Lower case on this side too, as wordsOf lowers the item's text. An empty query lists the
    // items that are the person's own.
    const words = trimmed(body.query).toLowerCase()
    const found = forge.workItems
      .all()
      .filter(({ provider }) => provider === account.provider)
      .filter((item) => (words === '' ? item.isMine : wordsOf(item).includes(words)))
    // A limit of 10 stays 10, 200 becomes 50, and a missing one or zero gives 50. With 60 matches
    // and a limit of 50, the answer is marked as incomplete.
    const most = Math.min(Number(body.limit) || MOST_FOUND, MOST_FOUND)
    return {
      incomplete: found.length > most,
      items: found.slice(0, most).map((item) => about(item, account)),
    }
  }

  return [
    codingRoute('POST /coding/source-context', read),
    codingRoute('POST /coding/projects/{id}/source-context', read),
    codingRoute('POST /coding/work-items/search', search),
    codingRoute('POST /coding/projects/{id}/work-items/search', search),
    codingRoute('GET /coding/projects/{id}/integrations', ({ params: { id } }) => {
      // The result is dropped: the call is there to check the project before its accounts are
      // listed.
      projects.get(id)
      return items([...accounts.of(id, 'github'), ...accounts.of(id, 'linear')].map(integrationOf))
    }),
    codingRoute('GET /coding/github/repositories', async ({ query }) => {
      const { name } = accounts.use(null, 'github', query.get('connection_name'))
      // Pages count from 1. "2.7" gives 2, while "0", "-3", "abc" and a missing page give 1.
      const page = Math.max(1, Math.trunc(Number(query.get('page'))) || 1)
      const all = await forge.repositories.all()
      // Page 2 takes the positions 30 to 59. With 75 repositories page 3 comes next; with exactly
      // 60 there is no next page.
      const repositories = all.slice((page - 1) * PAGE, page * PAGE)
      return {
        items: repositories.map((repository) => ({
          full_name: repository.name,
          clone_url: repository.cloneUrl,
          private: true,
          archived: false,
          default_branch: 'main',
          connection_name: name,
        })),
        next_page: page * PAGE < all.length ? page + 1 : null,
      }
    }),
  ]
}

/**
 * The assignee is told only when the item is the person's own, by the label of their account.
 * Otherwise it is null, even if somebody else has it.
 */
const about = (item: ForgeItem, account: Account): WorkItem => ({
  provider: item.provider,
  kind: item.kind,
  url: item.url,
  title: item.title,
  external_id: item.external_id,
  state: item.state,
  author: item.author,
  assignee: item.isMine ? account.label : null,
  updated_at: item.updated_at,
  connection_name: account.name,
})

/**
 * Id, title and body in one lower-case text, so a search must lower its words too.
 */
const wordsOf = ({ title, external_id: id, body }: ForgeItem) =>
  `${id} ${title} ${body}`.toLowerCase()
