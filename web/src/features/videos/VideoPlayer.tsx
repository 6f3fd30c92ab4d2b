import type { EnterpriseVideo } from '../../contracts/media/video.ts'
import { fileFacts } from '../../domain/videos.ts'
import { safeHref } from '../../domain/web-address.ts'
import { ModalDialog } from '../../ui/dialogs/ModalDialog.tsx'

export function VideoPlayer({ video, onClose }: { video: EnterpriseVideo; onClose: () => void }) {
  return (
    <ModalDialog
      closeOnBackdrop
      title={video.title}
      width={840}
      closeLabel="关闭视频弹窗"
      onClose={onClose}
    >
      {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- the library keeps no captions */}
      <video
        controls
        playsInline
        preload="metadata"
        className="aspect-video max-h-[55vh] w-full rounded-lg bg-inset"
        src={safeHref(video.url) || undefined}
        poster={safeHref(video.posterUrl) || undefined}
      />
      <p className="cap muted wrap-anywhere">{fileFacts(video, 'labelled')}</p>
      {video.description && <p className="vyr-feedback-message">{video.description}</p>}
    </ModalDialog>
  )
}
