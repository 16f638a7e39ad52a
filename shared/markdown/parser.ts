import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { remarkAddressEnds } from './address-ends'
import { remarkLists } from './lists'
import { remarkProducts } from './plain-signs'

/** Reads Markdown as answers, docs and letters all have it. Each adds what only it knows. */
export const markdownParser = () =>
  unified()
    .use(remarkParse)
    .use(remarkGfm, { singleTilde: false })
    .use(remarkAddressEnds)
    // Markdown's own rule for emphasis counts on blanks between words.
    .use(remarkCjkFriendly)
    .use(remarkProducts)
    .use(remarkLists)
