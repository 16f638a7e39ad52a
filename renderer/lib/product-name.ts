import { STOCK_PRODUCT_NAME } from '../../shared/product-name'
import { deploymentBrand } from './look/deployment-brand'

/** What the product is called here: a web deployment may name it. */
export const brandProductName = (stock: string = STOCK_PRODUCT_NAME): string =>
  deploymentBrand?.productName ?? stock
