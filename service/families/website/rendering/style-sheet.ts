import type { Palette, SiteDesign, Style } from '../site-design.ts'
import { ACADEMY } from './templates/academy.ts'
import { BASE, PHONE } from './templates/base.ts'
import { CORPORATE } from './templates/corporate.ts'
import { MINIMAL } from './templates/minimal.ts'
import { PORTFOLIO } from './templates/portfolio.ts'
import { SERVICES } from './templates/services.ts'

const TEMPLATES: Record<Style, string> = {
  portfolio: PORTFOLIO,
  services: SERVICES,
  academy: ACADEMY,
  corporate: CORPORATE,
  minimal: MINIMAL,
}

/** The spark is for ornaments and for text on the accent, never for text on white. */
const COLOURS: Record<Palette, [accent: string, soft: string, spark: string]> = {
  forest: ['#273a30', '#efede6', '#c2a878'],
  ocean: ['#165b69', '#eaf2f3', '#e3b262'],
  ink: ['#202c38', '#edf0f3', '#5fb0f0'],
  sand: ['#695439', '#f1ebe2', '#e0b36e'],
  crimson: ['#7a232f', '#f5ecee', '#dfb574'],
  slate: ['#334155', '#f1f5f9', '#6fc3c9'],
}

const SANS = `'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', system-ui, sans-serif`
const SERIF = `Georgia, 'Songti SC', 'Noto Serif CJK SC', 'Source Han Serif SC', SimSun, serif`

export function styleSheet({ style, palette, typography, spacing }: SiteDesign): string {
  const [accent, soft, spark] = COLOURS[palette]
  const settings = `:root {
    --accent: ${accent}; --soft: ${soft}; --spark: ${spark};
    --sans: ${SANS}; --titles: ${typography === 'serif' ? SERIF : SANS};
    --room: ${spacing === 'airy' ? 'clamp(48px, 7.5vw, 96px)' : 'clamp(32px, 4.2vw, 52px)'};
    --gap: ${spacing === 'airy' ? '28px' : '18px'};
  }`
  return settings + BASE + TEMPLATES[style] + PHONE
}
