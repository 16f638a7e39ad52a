/*
 * Draws one or two small badges in a row, for a site and for an action.
 */
import { inPageLanguage } from '../../../../lib/i18n'
import { Badge, Icon, Tooltip, cx } from '../../../../ui'
import './steps.css'

export interface Pills {
  readonly url?: string
  /**
   * When empty, its badge is left out, and the tooltip with `url` goes with it.
   */
  readonly site: string
  readonly action: string
}

export interface PillRowProps {
  readonly pills: Pills
  readonly size?: 'sm' | 'md'
  /** Long words break over several lines in place of being cut. */
  readonly wrap?: boolean
}

/** A page, and what happens on it. */
export function PillRow({ pills: { url, site, action }, size = 'md', wrap = false }: PillRowProps) {
  // An action without a wording in the page's language is shown as it came. The title holds it in
  // full.
  const said = inPageLanguage(action) ?? action
  return (
    <span className={cx('pill-row', wrap && 'is-wrapped')}>
      {site && (
        <Tooltip content={url}>
          <Badge size={size} icon={<Icon of="globe" size={12} />}>
            <span className="cut">{site}</span>
          </Badge>
        </Tooltip>
      )}
      <Badge size={size} variant="muted" title={said}>
        <span className="cut">{said}</span>
      </Badge>
    </span>
  )
}
