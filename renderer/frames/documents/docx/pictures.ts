import { notShown } from '../language'

const DRAWABLE = /^data:image\/(?:png|jpe?g|gif|bmp|webp|svg)/

const addressOf = (picture: HTMLImageElement | SVGImageElement): string =>
  picture instanceof Image ? picture.src : picture.href.baseVal

/** Old office programs keep drawings in formats of their own, which no browser knows. */
export function coverBrokenPictures(ground: HTMLElement): void {
  for (const picture of ground.querySelectorAll<HTMLImageElement | SVGImageElement>('img, image')) {
    const address = addressOf(picture)
    if (DRAWABLE.test(address)) continue
    const trial = Object.assign(new Image(), { src: address })
    trial.decode().catch(() => {
      const shown = picture instanceof Image ? picture : picture.ownerSVGElement
      const frame = notShown()
      frame.style.cssText = shown?.style.cssText ?? ''
      shown?.replaceWith(frame)
    })
  }
}
