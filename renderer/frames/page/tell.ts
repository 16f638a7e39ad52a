export type Tell = (type: string, fields?: object, handed?: readonly Transferable[]) => void

/** Tells the app. What cannot be sent is not worth a fault in the page. */
export const tellApp: Tell = (type, fields, handed = []) => {
  try {
    parent.postMessage({ ...fields, source: 'vekko-preview', type }, '*', [...handed])
  } catch {
    // It holds something that cannot leave the page.
  }
}
