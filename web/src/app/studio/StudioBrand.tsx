import { BrandLogo } from '../branding/BrandLogo.tsx'

export function StudioBrand({ logoUrl, name }: { logoUrl: string; name: string }) {
  return (
    <span className="studio-brand">
      <BrandLogo logoUrl={logoUrl} className={logoUrl ? 'studio-logo' : 'studio-logo-badge'} />
      <span className="studio-title">{name}</span>
      <span className="studio-pill">图文创作台</span>
    </span>
  )
}
