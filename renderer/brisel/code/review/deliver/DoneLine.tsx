import { Icon, SpokenText } from '../../../../ui'
import './deliver.css'

/** What went well is a line. Only what did not stands in a frame. */
export const DoneLine = ({ children }: { readonly children: string }) => (
  <div className="deliver-done">
    <Icon of="check" size={12} />
    {children}
    <SpokenText>{children}</SpokenText>
  </div>
)
