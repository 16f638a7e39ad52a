/*
 * Searches Notion pages and fetches one of them by posting to the server with the app's secret.
 * Both calls check their texts first, and a missing or overlong one comes back as a refusal
 * without any request.
 */
import type { PostResult } from '../../../shared/ipc-records'
import { isText } from '../../../shared/json'
import { postWithAppSecret } from '../app-secret-post'

/** The server's own limits: what it would refuse is never sent. */
const MAX_QUERY_LENGTH = 200
const MAX_PAGE_LENGTH = 2000

/**
 * The limit itself still fits: a query of 200 characters passes, one of 201 doesn't. Empty text
 * fails in isText.
 */
const fits = (value: unknown, limit: number): boolean => isText(value) && value.length <= limit

const refuse = (reason: string): PostResult => ({ ok: false, reason })
const NO_NAME = refuse('A Notion connection name is required.')

export async function searchNotionPages(
  name: string,
  query: string,
  post = postWithAppSecret,
): Promise<PostResult> {
  if (!isText(name)) return NO_NAME
  if (!fits(query, MAX_QUERY_LENGTH)) {
    return refuse(`The search must be 1 to ${MAX_QUERY_LENGTH} characters.`)
  }
  return post('/connectors/notion/search', { name, query })
}

/** @param page its id or address */
export async function fetchNotionPage(
  name: string,
  page: string,
  post = postWithAppSecret,
): Promise<PostResult> {
  if (!isText(name)) return NO_NAME
  if (!fits(page, MAX_PAGE_LENGTH)) {
    return refuse(`The page must be 1 to ${MAX_PAGE_LENGTH} characters.`)
  }
  return post('/connectors/notion/fetch', { name, page })
}
