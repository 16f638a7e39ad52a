/* oxlint-disable import/default -- these are texts: the build tool makes the default exports */

/** What runs in the browser, taken in as text when the app is built. */
export { default as hostPage } from './host-page/index.html?raw'
export { default as hostStyles } from './host-page/host.css?raw'
export { default as hostScript } from './host-page/host.js?raw'
export { default as menuScript } from './host-page/menu.js?raw'
export { default as closedPlacesScript } from './host-page/closed-places.js?raw'
export { default as requestsScript } from './host-page/requests.js?raw'
export { default as iconScript } from './host-page/icon.js?raw'
export { default as questionScript } from './host-page/question.js?raw'
export { default as keysScript } from './host-page/keys.js?raw'
export { default as keyboardScript } from './view/keyboard.js?raw'
export { default as hearingScript } from './view/hearing.js?raw'
export { default as mouseScript } from './view/mouse.js?raw'
export { default as watchScript } from './view/watch.js?raw'
export { default as isolatedHalf } from './view/isolated-half.js?raw'
export { default as pageHalf } from './view/page-half.js?raw'
