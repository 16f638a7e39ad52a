/** The stock names of the product. Everything that names it reads them here. */
export const STOCK_PRODUCT_NAME = 'Verdile Brisel'
export const STOCK_WORDMARK = 'Verdile'
export const STOCK_SHORT_NAME = 'Brisel'

/** Firewalls before many services turn away whoever doesn't say what they are. */
export const USER_AGENT = 'Verdile-Brisel/1'
