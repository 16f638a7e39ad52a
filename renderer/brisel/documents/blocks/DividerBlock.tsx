/*
 * Draws a divider as a bare rule, with no state or props.
 */
import './text-block.css'
export const DividerBlock = () => <hr className="doc-divider" />
