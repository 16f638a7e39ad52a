import { randomBytes } from 'node:crypto'

const COOKIE = 'identity'

/** Who is signed in in which browser. A page that is loaded anew need not ask again. */
export interface Browsers {
  readonly remember: (account: string) => { readonly browser: string; readonly cookie: string }
  readonly find: (
    cookies: string | undefined,
  ) => { readonly browser: string; readonly account: string } | null
  readonly forget: (browser: string) => void
}

export function openBrowsers(): Browsers {
  const accounts = new Map<string, string>()
  return {
    remember(account) {
      const browser = randomBytes(24).toString('base64url')
      accounts.set(browser, account)
      return { browser, cookie: `${COOKIE}=${browser}; Path=/auth; HttpOnly; SameSite=Lax` }
    },
    find(cookies = '') {
      const given = cookies.split('; ').find((pair) => pair.startsWith(`${COOKIE}=`))
      const browser = given?.slice(COOKIE.length + 1) ?? ''
      const account = accounts.get(browser)
      return account === undefined ? null : { browser, account }
    },
    forget: (browser) => void accounts.delete(browser),
  }
}
