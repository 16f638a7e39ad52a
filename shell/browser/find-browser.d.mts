export function findBrowser(chosen?: string): string
