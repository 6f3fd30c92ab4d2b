import { siteOrigin } from '../../session/page-address.ts'
import { Icon } from '../../ui/Icon.tsx'

const DESKTOP_DOWNLOADS = [
  { label: 'mac Intel', file: 'VYR-Desktop-x64.dmg', available: false },
  { label: 'Apple 芯片', file: 'VYR-Desktop-arm64.dmg', available: false },
  { label: 'Windows', file: 'VYR-Desktop-Setup-latest.exe', available: true },
]

const MAC_NOTE = 'macOS 版即将推出'

export interface DesktopDownloadLinksProps {
  /** Layout classes of the row. */
  className?: string
  origin?: string
}

export function DesktopDownloadLinks({
  className = 'flex flex-wrap items-center gap-2',
  origin = siteOrigin(),
}: DesktopDownloadLinksProps) {
  return (
    <div className={className}>
      {DESKTOP_DOWNLOADS.map(({ label, file, available }) =>
        available ? (
          <a
            key={file}
            className="vyr-btn-secondary"
            href={`${origin}/downloads/${file}`}
            target="_blank"
            rel="noreferrer"
          >
            <Icon name="download" />
            {label}
          </a>
        ) : (
          <button key={file} type="button" className="vyr-btn-secondary" disabled title={MAC_NOTE}>
            <Icon name="download" />
            {label}
          </button>
        ),
      )}
      <small className="cap muted">{MAC_NOTE}</small>
    </div>
  )
}
