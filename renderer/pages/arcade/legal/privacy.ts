export const PRIVACY_TEXT = 'Privacy'
