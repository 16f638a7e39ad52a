/*
 * Shows a service's logo in a square box, with a general chat icon once the image fails to load.
 */
import { useState } from 'react'
import { Icon } from '../../../../ui'
import './channels.css'

interface ChannelLogoProps {
  readonly type: string
  readonly size?: number
}

/** The service's mark, or chats in general where the app has none. */
export function ChannelLogo({ type, size = 26 }: ChannelLogoProps) {
  // Nothing sets this back, so a logo has to be mounted anew for another type. ChannelsPage sees
  // to that with keys made of the type.
  const [isMissing, setIsMissing] = useState(false)
  // The image gets whole pixels: 26 gives 16, and 32 gives 20.
  const inner = Math.round(size * 0.62)
  return (
    <span className="channel-logo" style={{ width: size, height: size }}>
      {isMissing ? (
        <Icon of="chats" size={size * 0.6} />
      ) : (
        <img
          src={`logos/${encodeURIComponent(type)}.svg`}
          alt=""
          width={inner}
          height={inner}
          draggable={false}
          onError={() => setIsMissing(true)}
        />
      )}
    </span>
  )
}
