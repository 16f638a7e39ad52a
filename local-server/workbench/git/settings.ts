/** Something that git is told for one call, by its name and value. */
export type GitSetting = readonly [name: string, value: string]

/** On the command line, a path with an equals sign would be cut in two. */
export const withSetting = ([name, value]: GitSetting) => ({
  GIT_CONFIG_COUNT: '1',
  GIT_CONFIG_KEY_0: name,
  GIT_CONFIG_VALUE_0: value,
})
