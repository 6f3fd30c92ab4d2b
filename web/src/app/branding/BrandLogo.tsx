import { classNames } from '../../ui/class-names.ts'
import { Icon } from '../../ui/Icon.tsx'
import './brand-logo.css'

export interface BrandLogoProps {
  logoUrl: string
  /** Says whose logo it is where the name doesn't stand beside it. */
  alt?: string
  className?: string
}

export function BrandLogo({ logoUrl, alt = '', className }: BrandLogoProps) {
  return (
    <span className={classNames('vyr-mark', className)}>
      {logoUrl ? <img src={logoUrl} alt={alt} /> : <Icon name="zap" size={18} />}
    </span>
  )
}
