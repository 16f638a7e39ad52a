import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { remarkAddressEnds } from './address-ends'
import { remarkEmphasis } from './emphasis'
import { remarkLists } from './lists'
import { remarkProducts } from './plain-signs'

/** Reads Markdown as answers, docs and letters all have it. Each adds what only it knows. */
export const markdownParser = () =>
  unified()
    .use(remarkParse)
    .use(remarkGfm, { singleTilde: false })
    .use(remarkAddressEnds)
    .use(remarkEmphasis)
    .use(remarkProducts)
    .use(remarkLists)
