/** Marks of direction have no place in a name: with them, "fdp.bat" reads as "tab.pdf". */
export const plainName = (name: string): string => name.replaceAll(/\p{Bidi_Control}+/gu, '')
