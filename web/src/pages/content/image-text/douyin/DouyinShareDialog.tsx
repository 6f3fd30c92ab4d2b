import { useState } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../../api/index.ts'
import type { ImageTextWork } from '../../../../contracts/content/image-text.ts'
import type { DouyinShare, DouyinShareList } from '../../../../contracts/media/douyin-share.ts'
import { ensure } from '../../../../contracts/readers.ts'
import { localTime } from '../../../../domain/time/local-time.ts'
import type { Step } from '../../../../session/session-scope.ts'
import { getSessionUser } from '../../../../session/session-store.ts'
import { ModalDialog } from '../../../../ui/dialogs/ModalDialog.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../../ui/hooks/use-action.ts'
import { useCreation, type Creation } from '../../../../ui/hooks/use-creation.ts'
import { usePolling } from '../../../../ui/hooks/use-polling.ts'
import { useResource, type Resource } from '../../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import type { AlbumImageUrls } from '../album-image-urls.ts'
import {
  CAPTION_MAX,
  cutCharacters,
  IMAGES_MAX,
  isSameShare,
  newDouyinShareRequestId,
  SHARE_STATUSES,
  type ShareContent,
} from './share-rules.ts'
import { ShareForm } from './ShareForm.tsx'
import { ShareView } from './ShareView.tsx'

const SHARES_KEPT = 20
const SHARES_LISTED = 5
const UNREAD: DouyinShareList = {
  available: true,
  unavailableReason: '',
  suggestedTitle: '',
  shares: [],
}

interface DouyinShareDialogProps {
  work: ImageTextWork
  urls: AlbumImageUrls
  onClose: () => void
}

/** Publishes a work from the user's phone, by a code that the app scans. */
export function DouyinShareDialog(props: DouyinShareDialogProps) {
  const { work, onClose } = props
  const opening = useResource(
    `douyin-shares ${work.id}`,
    () => ConsoleApi.douyinWorkShares(work.id),
    { failure: '读取抖音扫码发布状态失败' },
  )
  return (
    <ModalDialog
      title="抖音扫码发布图文"
      width={680}
      closeLabel="关闭"
      closeOnBackdrop
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-4">
        <p className="soft dense">
          生成抖音官方 H5 分享二维码后，使用手机抖音 App 扫码即可带图带文跳转发布页确认发表。
        </p>
        {opening.loading ? (
          <p className="muted" role="status">
            正在准备抖音扫码发布信息…
          </p>
        ) : (
          <Sharing {...props} opening={opening} />
        )}
      </div>
    </ModalDialog>
  )
}

interface SharingProps extends DouyinShareDialogProps {
  opening: Resource<DouyinShareList>
}

function Sharing({ work, urls, onClose, opening }: SharingProps) {
  const list = opening.data ?? UNREAD
  const { available, shares } = list
  // Without a list there is only the form, which a new reading would take away.
  const action = useAction(opening.data ? [opening] : TOUCHES_NOTHING)
  const createOnce = useCreation()
  const [selectedId, setSelectedId] = useState(
    shares.find(({ status }) => status === 'pending' || status === 'published')?.id,
  )
  const [editing, setEditing] = useState(false)
  const [problem, setProblem] = useState(opening.error)
  const [content, setContent] = useState<ShareContent>({
    title: cutCharacters(list.suggestedTitle || work.title, CAPTION_MAX),
    hashtags: [],
    imageIds: work.imageIds.slice(0, IMAGES_MAX),
  })
  const selected = shares.find(({ id }) => id === selectedId)
  const shown = editing ? undefined : selected

  const report = (text: string) => {
    action.dismiss()
    setProblem(text)
  }
  const show = ({ id }: DouyinShare) => {
    setSelectedId(id)
    setEditing(false)
  }
  const ask = (failure: string, request: (step: Step) => Promise<DouyinShare>) =>
    void action.run(failure, async (step) => {
      setProblem('')
      const share = await request(step)
      const others = shares.filter(({ id }) => id !== share.id)
      opening.replace({ ...list, shares: [share, ...others].slice(0, SHARES_KEPT) })
      show(share)
    })
  const create = () =>
    ask('生成抖音扫码发布二维码失败', async (step) => {
      const title = content.title.trim()
      ensure(title !== '', '请填写发布标题/正文')
      ensure(content.imageIds.length > 0, '请至少选择 1 张图片')
      const requestId = newDouyinShareRequestId()
      const wanted = { ...content, title, requestId }
      const creation: Creation<DouyinShare> = {
        send: () => ConsoleApi.createDouyinWorkShare(work.id, wanted, requestId),
        find: async () => {
          const { shares: made } = await ConsoleApi.douyinWorkShares(work.id)
          return made.find((one) => one.requestId === requestId)
        },
      }
      const share = await createOnce(step, creation)
      // What an unanswered press has made only serves if nothing was changed since.
      const serves = share.requestId === requestId || isSameShare(share, wanted)
      return serves ? share : createOnce(step, creation)
    })

  usePolling(
    async (step) => {
      if (!shown) return
      const share = await step(() => ConsoleApi.douyinShareDetail(shown.id))
      opening.replace({
        ...list,
        shares: shares.map((one) => (one.id === share.id ? share : one)),
      })
    },
    // A look that began before a confirmation or a cancelling would bring the old state back.
    { everyMs: 3000, visibleOnly: true, enabled: shown?.status === 'pending' && !action.busy },
  )

  return (
    <>
      <InlineMessage {...(problem ? { text: problem, ok: false } : action.message)} />
      {shown && (
        <ShareView
          key={shown.id}
          share={shown}
          acting={action.busy}
          available={available}
          onConfirm={() =>
            ask('手动确认失败', (step) => step(() => ConsoleApi.confirmDouyinShareManual(shown.id)))
          }
          onCancel={() =>
            ask('取消扫码任务失败', (step) => step(() => ConsoleApi.cancelDouyinShare(shown.id)))
          }
          onRemake={() => {
            report('')
            setEditing(true)
          }}
        />
      )}
      {!shown && !available && (
        <Note tone="warning">
          {`暂不可生成抖音发布二维码：${list.unavailableReason || '抖音开放平台尚未配置完成'} `}
          {getSessionUser()?.role === 'platform' && (
            <Link to="/system-config/douyin" onClick={onClose}>
              前往「抖音开放平台」配置并启用 →
            </Link>
          )}
        </Note>
      )}
      {!shown && available && (
        <ShareForm
          content={content}
          imageIds={work.imageIds}
          urls={urls}
          submitting={action.busy}
          onChange={(change) => setContent({ ...content, ...change })}
          onProblem={report}
          onSubmit={create}
          onBack={selected && (() => setEditing(false))}
        />
      )}
      {shares.length > 0 && (
        <div className="border-t border-line pt-3">
          <h3 className="soft dense mb-1">本作品近期扫码发布记录</h3>
          {shares.slice(0, SHARES_LISTED).map((share) => (
            <button
              key={share.id}
              type="button"
              className="vyr-split-item"
              aria-pressed={share === shown}
              onClick={() => show(share)}
            >
              <span className="line-clamp-1">{share.title}</span>
              <small>{`（${share.imageIds.length} 张）${SHARE_STATUSES[share.status].label} · ${localTime(share.createdAt)}`}</small>
            </button>
          ))}
        </div>
      )}
    </>
  )
}
