/** Marks of direction have no place in a name: with them, "fdp.bat" reads as "tab.pdf". */
export const plainName = (name: string): string => name.replaceAll(/\p{Bidi_Control}+/gu, '')

/** Models write plain blanks and whole letters. Names from a Mac have a blank of their own before "AM", and letters in parts. */
export const asTyped = (name: string) => name.normalize('NFC').replaceAll(/\s/g, ' ')
