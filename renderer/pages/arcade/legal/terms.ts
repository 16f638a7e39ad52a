export const TERMS_TEXT = 'Terms'
