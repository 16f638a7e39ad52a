export const initialOf = (email: string): string =>
  (/[a-z\d]/i.exec(email)?.[0] ?? '•').toUpperCase()
