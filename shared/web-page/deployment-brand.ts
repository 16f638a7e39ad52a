/**
 * One web build serves every deployment. Each may answer two paths with files of its own, which give
 * the page its name and look before its code runs.
 */
export const BRAND_SCRIPT_PATH = '/brand/brand.js'
export const BRAND_STYLESHEET_PATH = '/brand/brand.css'
export const BRAND_GLOBAL = 'BRISEL_DEPLOYMENT_BRAND'
/** In characters as people count them. */
export const PRODUCT_NAME_MAX_LENGTH = 64

const START = '<!-- brisel-deployment-brand:start -->'
const END = '<!-- brisel-deployment-brand:end -->'

/** Names the tab while the head is read, so that no stock name shows first. */
export const TITLE_SNIPPET = `(() => {
      const brand = window.${BRAND_GLOBAL}
      const name = typeof brand === 'object' && brand && typeof brand.productName === 'string' ? brand.productName.trim() : ''
      if (name && Array.from(name).length <= ${PRODUCT_NAME_MAX_LENGTH}) document.title = name
    })()`

const ICON = '<link rel="icon" type="image/svg+xml" href="/quorl-icon.svg" />'
const TOUCH_ICON = '<link rel="apple-touch-icon" href="/apple-touch-icon.png" />'
const ANCHORS = ['<head>', '<title>', '</title>', ICON, TOUCH_ICON, '</head>'] as const

function assertShape(page: string): void {
  if (page.includes(START) || page.includes(END)) {
    throw new Error('The web page must not already contain deployment brand markers.')
  }
  const places = ANCHORS.map((anchor) => {
    const place = page.indexOf(anchor)
    if (place === -1 || page.includes(anchor, place + 1)) {
      throw new Error(`The web page needs exactly one ${anchor} to take the deployment brand.`)
    }
    return place
  })
  if (places.some((place, index) => place < (places[index - 1] ?? 0))) {
    throw new Error(
      'The web page needs its head, title and icons in order to take the deployment brand.',
    )
  }
}

/**
 * Marks the region that a deployment's server may replace, and loads the brand: its script before
 * the page's code, which fixes its styles when it loads, and its style sheet after all others.
 */
export function withDeploymentBrand(page: string): string {
  assertShape(page)
  const script = `<script src="${BRAND_SCRIPT_PATH}"></script>`
  const brand = [END, script, `<script>${TITLE_SNIPPET}</script>`].join('\n    ')
  return page
    .replace('<title>', () => `${START}\n    <title>`)
    .replace(TOUCH_ICON, () => `${TOUCH_ICON}\n    ${brand}`)
    .replace(
      '</head>',
      () => `  <link rel="stylesheet" href="${BRAND_STYLESHEET_PATH}" />\n  </head>`,
    )
}
