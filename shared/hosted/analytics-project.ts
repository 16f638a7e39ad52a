/**
 * The project that every build but a release reports to. Such a key can only write events, and it
 * ships in every page that reports any.
 */
const NON_PRODUCTION_KEY = 'phc_brisel_development'

/** A page served from the web, or a desktop too old to name its kind, counts as production. */
export const posthogKeyForBuildKind = (
  kind: string | null | undefined,
  productionKey: string,
): string => (!kind || kind === 'prod' ? productionKey : NON_PRODUCTION_KEY)
