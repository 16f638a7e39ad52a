export function findBrowser(chosen?: string): string
export function isSnap(program: string): boolean
