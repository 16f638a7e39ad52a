type Variables = Readonly<Record<string, string | undefined>>

/**
 * For programs of the person's own, with their bookmarks and settings. A trial of the app has a home
 * that holds nothing of theirs, and says here where theirs is.
 */
export const personsEnvironmentIn = (env: Variables): Variables => ({
  ...env,
  ...(JSON.parse(env['BRISEL_OPEN_ENV'] || '{}') as Variables),
})
