import type { CSSProperties } from 'react'
import { Icon, type IconName } from '../Icon.tsx'

interface IdentityColour extends CSSProperties {
  '--id': string
}

/** An AI engine, with a trace of its own colour. */
export function EngineTag({ name, color }: { name: string; color: string }) {
  const style: IdentityColour = { '--id': color }
  return (
    <span className="vyr-engine" style={style}>
      {name}
    </span>
  )
}

/** The emoji of a content platform on a tile of its colour; its name stands beside it. */
export function PlatformMark({ icon, color }: { icon: string; color: string }) {
  const style: IdentityColour = { '--id': color }
  return (
    <span className="vyr-platform" style={style} aria-hidden="true">
      {icon}
    </span>
  )
}

/** What a row is about, where a list mixes many subjects. */
export function TopicMark({ icon, color }: { icon: IconName; color: string }) {
  const style: IdentityColour = { '--id': color }
  return (
    <span className="vyr-platform" style={style} aria-hidden="true">
      <Icon name={icon} size={14} />
    </span>
  )
}
