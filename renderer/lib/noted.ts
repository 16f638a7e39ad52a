/** What this browser remembers to have happened. */
export function isNoted(key: string): boolean {
  try {
    return localStorage.getItem(key) === 'true'
  } catch {
    return false
  }
}

export function note(key: string): void {
  try {
    localStorage.setItem(key, 'true')
  } catch {
    // The next start then takes it for the first time.
  }
}
