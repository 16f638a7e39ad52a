/**
 * A web deployment may brand the page: its server answers with a script that sets one global before
 * the page's own code runs. The desktop's page reads none.
 */
import { diagnostic } from '../../../shared/diagnostics'
import { flagOrNull, isRecord, type JsonRecord, trimmed } from '../../../shared/json'
import {
  BRAND_GLOBAL,
  BRAND_SCRIPT_PATH,
  PRODUCT_NAME_MAX_LENGTH,
} from '../../../shared/web-page/deployment-brand'

export interface DeploymentBrand {
  readonly productName: string | null
  readonly skin: { readonly id: string; readonly label: string } | null
  readonly theme: 'light' | 'dark' | null
  readonly logoUrl: string | null
  readonly iconUrl: string | null
  readonly appleTouchIconUrl: string | null
  readonly skinLocked: boolean | null
}

/**
 * Off is the normal state outside the web build and is not reported. Failed means that the brand
 * was expected but no record was found.
 */
export type DeploymentBrandLoad =
  | { readonly status: 'off' | 'failed' }
  | {
      readonly status: 'loaded'
      readonly brand: DeploymentBrand
      /** What was there, but is no value for its field. */
      readonly dropped: readonly string[]
    }

const nameOf =
  (maxLength: number) =>
  (value: unknown): string | null => {
    // Array.from counts code points, so an emoji of two UTF-16 units counts once. A name that is
    // too long is refused, not cut.
    const text = trimmed(value)
    return text !== '' && Array.from(text).length <= maxLength ? text : null
  }

function skinOf(value: unknown): DeploymentBrand['skin'] {
  if (!isRecord(value)) return null
  const { id, label: given } = value
  const label = nameOf(32)(given)
  // Lowercase words joined by single hyphens pass, such as acme-2; Acme, -acme and a--b do not.
  // Without both a valid id and a label there is no skin at all.
  const isId = typeof id === 'string' && id.length <= 32 && /^[a-z\d]+(?:-[a-z\d]+)*$/.test(id)
  return isId && label ? { id, label } : null
}

/** Only files beside the brand's script: the page's policy lets no other host draw anything. */
const fileOf = (value: unknown): string | null =>
  typeof value === 'string' && /^\/brand\/[a-z\d][\w.-]*(?:\?v=[\w.-]+)?$/i.test(value)
    ? value
    : null

/**
 * The mapped type asks for a reader for each field, so a field added to DeploymentBrand does not
 * compile until it has one. The cast in readBrand relies on that.
 */
const READERS: {
  readonly [Field in keyof DeploymentBrand]: (value: unknown) => DeploymentBrand[Field]
} = {
  productName: nameOf(PRODUCT_NAME_MAX_LENGTH),
  skin: skinOf,
  theme: (value) => (value === 'light' || value === 'dark' ? value : null),
  logoUrl: fileOf,
  iconUrl: fileOf,
  appleTouchIconUrl: fileOf,
  skinLocked: flagOrNull,
}

/**
 * Goes by the readers and not by the input, so unknown names in the global are left out.
 */
function readBrand(raw: JsonRecord): DeploymentBrand {
  const fields = Object.entries(READERS).map(([name, read]) => [name, read(raw[name])])
  return Object.fromEntries(fields) as DeploymentBrand
}

export function loadDeploymentBrand(isEnabled: boolean, raw: unknown): DeploymentBrandLoad {
  if (!isEnabled) return { status: 'off' }
  if (!isRecord(raw)) return { status: 'failed' }
  const brand = readBrand(raw)
  // A field that is missing or null was not set, and is no mistake. A false skinLocked is a valid
  // value and is not listed either.
  const dropped = Object.entries(brand).flatMap(([name, value]) =>
    value === null && raw[name] !== undefined && raw[name] !== null ? [name] : [],
  )
  return { status: 'loaded', brand, dropped }
}

const SCOPE = 'renderer.lib.deploymentBrand'
const SOURCE = { config_source: BRAND_SCRIPT_PATH }

/**
 * Hands its argument back, so that it can wrap the load below.
 */
function report(load: DeploymentBrandLoad): DeploymentBrandLoad {
  if (load.status === 'failed') diagnostic(SCOPE, 'ERROR', 'deployment_brand_missing', SOURCE)
  for (const config_field of load.status === 'loaded' ? load.dropped : []) {
    diagnostic(SCOPE, 'WARNING', 'deployment_brand_field_ignored', { config_field })
  }
  return load
}

/**
 * Runs once, when this module is first imported. A global that is set later has no effect.
 */
export const deploymentBrandLoad = report(
  loadDeploymentBrand(import.meta.env.MODE === 'web', Reflect.get(globalThis, BRAND_GLOBAL)),
)

/** Null where the page looks stock. */
export const deploymentBrand: DeploymentBrand | null =
  deploymentBrandLoad.status === 'loaded' ? deploymentBrandLoad.brand : null
