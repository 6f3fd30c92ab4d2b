import { IconButton, Ring } from '../../ui/controls/Button.tsx'
import { EmptyState } from '../../ui/status/EmptyState.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { EngineTag, PlatformMark, TopicMark } from '../../ui/layout/IdentityMark.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { ListSkeleton } from '../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../ui/status/LoadFailure.tsx'
import { KeptRequestNote } from '../../ui/status/KeptRequestNote.tsx'
import { Note } from '../../ui/status/Note.tsx'
import { Sample } from './Sample.tsx'

/** What tells how things stand. */
export function StatusSamples() {
  return (
    <>
      <Sample title="消息 messages" className="wide:col-span-5">
        <Note>只作说明的文字不着色。</Note>
        <Note tone="success">已更新这条任务的排期时间。</Note>
        <Note tone="warning">单价从 3 涨到 4 算力，计划已暂停。</Note>
        <Note tone="danger">余额读取失败，请重试</Note>
        <KeptRequestNote place="作品库" onForget={() => {}} />
        <InlineMessage text="已保存" ok />
        <InlineMessage text="保存失败，请检查网络后重试" ok={false} />
      </Sample>
      <Sample
        title="空、加载、失败、折叠 empty, loading, failed, folded"
        className="wide:col-span-4"
      >
        <div className="grid grid-cols-2 items-center">
          <EmptyState icon="calendar" text="暂无排期内容" />
          <div>
            <ListSkeleton count={2} />
          </div>
          <LoadFailure text="服务暂时不可用，请稍后重试" onRetry={() => {}} />
          <details>
            <summary>查看原因</summary>
            <p className="dense soft">平台要求重新登录。</p>
          </details>
        </div>
      </Sample>
      <Sample title="余额 wallets" className="wide:col-span-3">
        <div className="-mx-5 -mt-2">
          <div className="vyr-wallet-card">
            <a href="#top">算力余额</a>
            <IconButton icon="refresh-cw" label="刷新算力余额" />
            <b>12,680.00</b>
            <small>可用额度 · 预留 36.00</small>
          </div>
          <div className="vyr-wallet-card border-t border-line">
            <a href="#top">媒体余额</a>
            <IconButton icon="refresh-cw" label="刷新媒体余额" />
            <b>¥3,200.00</b>
            <small>可用额度 · 用于媒体投稿</small>
          </div>
        </div>
      </Sample>
      <Sample title="账号与引擎 account states, engines, platforms">
        <div className="vyr-actions">
          <span className="vyr-task is-published">
            <Icon name="check" size={14} />
            <b>知乎 · 示例净水官方</b>
            <em>已发布</em>
          </span>
          <span className="vyr-task is-active">
            <Ring />
            <b>头条号 · 示例净水</b>
            <em>发布中</em>
          </span>
          <span className="vyr-task is-attention">
            <Icon name="triangle-alert" size={14} />
            <b>百家号 · 净水小课堂</b>
            <em>未登录</em>
            <button type="button">去登录</button>
          </span>
          <span className="vyr-task">
            <Icon name="clock" size={14} />
            <b>搜狐号 · 示例净水</b>
            <em>排队中</em>
          </span>
          <EngineTag name="豆包" color="#4f7cff" />
          <EngineTag name="通义千问" color="#7b5cff" />
          <EngineTag name="文心一言" color="#2fb5a0" />
          <PlatformMark icon="💡" color="#0084ff" />
          <PlatformMark icon="📕" color="#ff2442" />
          <TopicMark icon="monitor" color="var(--chart-2)" />
        </div>
      </Sample>
    </>
  )
}
