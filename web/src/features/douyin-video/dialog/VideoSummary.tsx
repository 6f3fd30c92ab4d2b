import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { DOUYIN_TITLE_MAX } from '../../../domain/publishing-options.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { fileFacts } from '../../../domain/videos.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { Note } from '../../../ui/status/Note.tsx'
import { Poster } from '../../videos/Poster.tsx'
import { isDouyinTitle } from '../video-tasks.ts'

/** What is about to be published. */
export function VideoSummary({ videos }: { videos: readonly EnterpriseVideo[] }) {
  const [first] = videos
  if (first && videos.length === 1) {
    return (
      <div className="grid grid-cols-[80px_minmax(0,1fr)] items-center gap-3">
        <Poster src={safeHref(first.posterUrl)} />
        <div className="wrap-anywhere">
          <b className="block truncate">{first.title}</b>
          <p className="cap muted">{fileFacts(first, 'plain')}</p>
        </div>
      </div>
    )
  }

  const unfit = videos.filter(({ title }) => !isDouyinTitle(title))
  const names = unfit.map(({ title }) => `「${cutText(title, 18)}…」`).join('、')
  return (
    <>
      <p className="soft">{`已选 ${videos.length} 条企业视频（将分别使用各视频自身标题、简介与封面）`}</p>
      {unfit.length > 0 && (
        <Note tone="warning">
          {`其中 ${unfit.length} 条视频标题为空或超过 ${DOUYIN_TITLE_MAX} 个字符（${names}），请先单独发布或编辑视频标题后再批量提交。`}
        </Note>
      )}
    </>
  )
}
