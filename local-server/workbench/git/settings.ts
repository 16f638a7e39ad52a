/** Something that git is told for one call, by its name and value. */
export type GitSetting = readonly [name: string, value: string]

/** On the command line, a path with an equals sign would be cut in two. */
export const withSettings = (
  ...settings: readonly GitSetting[]
): Readonly<Record<string, string>> => ({
  GIT_CONFIG_COUNT: String(settings.length),
  ...Object.fromEntries(
    settings.flatMap(([name, value], at) => [
      [`GIT_CONFIG_KEY_${at}`, name],
      [`GIT_CONFIG_VALUE_${at}`, value],
    ]),
  ),
  // Git before 2.31 reads this alone, and cuts there, too.
  GIT_CONFIG_PARAMETERS: settings
    .filter(([name]) => !name.includes('='))
    .map(([name, value]) => `'${`${name}=${value}`.replaceAll("'", String.raw`'\''`)}'`)
    .join(' '),
})
