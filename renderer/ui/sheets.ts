/**
 * The looks of the whole kit, in their order. They come first, whatever part of the kit a screen needs:
 * a screen's own sheet may change them, and would lose to one that loads later.
 */
import './tokens.css'
import './base.css'
import './button/button.css'
import './icon/icon.css'
import './tooltip/tooltip.css'
import './button/kbd.css'
import './choices/choices.css'
import './containers/containers.css'
import './choices/segmented.css'
import './select/select.css'
import './dialog/modal.css'
import './fields/fields.css'
import './overlay/overlay.css'
import './menu/action-bar.css'
import './orbit/orbit.css'
import './popover/popover.css'
import './status/status.css'
import './select/combobox.css'
import './select/command.css'
import './sprite/sprite.css'
