/** The name at the end of a path, of whatever system. */
export const lastPart = (path: string): string => path.split(/[/\\]/).findLast(Boolean) ?? ''
