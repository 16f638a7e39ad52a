import './least-type.css'

/** Our smallest letters. Some languages begin with a least size that is no larger. */
const OURS = 12

/**
 * Browsers can hold all letters to a least size. Lines are as high as our own type wants them, and would
 * run into each other.
 */
export function watchLeastType(): () => void {
  const probe = document.createElement('span')
  probe.style.fontSize = '1px'
  document.body.append(probe)
  const least = Number.parseFloat(getComputedStyle(probe).fontSize)
  probe.remove()
  const { dataset } = document.documentElement
  if (least > OURS) dataset['largeType'] = ''
  return () => {
    delete dataset['largeType']
  }
}
