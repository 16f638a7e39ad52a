/** The stock names of the product. Everything that names it reads them here. */
export const STOCK_PRODUCT_NAME = 'Verdile Brisel'
export const STOCK_WORDMARK = 'Verdile'
export const STOCK_SHORT_NAME = 'Brisel'
