import { BUILD_UI_PUBLIC_KEY } from '../../../shared/build-channel.gen'

/** With its private half the maker signs every bundle of the page. A development build trusts none. */
export const RELEASE_UI_PUBLIC_KEY = BUILD_UI_PUBLIC_KEY
