import { DesktopDownloadLinks } from '../../features/updates/DesktopDownloadLinks.tsx'
import { Card } from '../../ui/layout/Card.tsx'

export function DesktopDownloadCard({ className }: { className?: string }) {
  return (
    <Card padded className={className}>
      <h2 className="text-base font-semibold">桌面端下载</h2>
      <p className="soft dense mb-2">
        下载安装到本机后，可执行文章托管发布、平台授权和桌面端同步。
      </p>
      <DesktopDownloadLinks />
    </Card>
  )
}
