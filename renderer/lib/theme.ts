import { createStore } from './store'

/** Light or dark, as the person chose it. The body carries it, and everything draws by the body. */
export type Theme = 'light' | 'dark'

const THEME_KEY = 'vekko.theme'

function storedTheme(): Theme {
  try {
    return localStorage.getItem(THEME_KEY) === 'light' ? 'light' : 'dark'
  } catch {
    return 'dark'
  }
}

export const theme = createStore<Theme>(storedTheme())

export function applyTheme(): void {
  const { classList, dataset } = document.body
  const chosen = theme.get()
  dataset['theme'] = chosen
  classList.toggle('app-theme-light', chosen === 'light')
  classList.toggle('app-theme-dark', chosen === 'dark')
}

export function setTheme(next: Theme): void {
  theme.set(next)
  applyTheme()
  try {
    localStorage.setItem(THEME_KEY, next)
  } catch {
    // Without storage the choice still holds until the page closes.
  }
}

export const flipTheme = (): void => setTheme(theme.get() === 'dark' ? 'light' : 'dark')
