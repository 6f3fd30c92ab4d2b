import { Link } from 'react-router'
import { keySourceStatusText } from '../../../api/calls/key-sources.ts'
import { desktopBridge } from '../../../session/bridge.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SelectionBar } from '../../../ui/lists/SelectionBar.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { Commands } from '../workspace/use-commands.ts'
import type { Workspace } from '../workspace/use-workspace.ts'
import { ArticlePublishList } from './ArticlePublishList.tsx'

/** Where articles are picked for publishing. */
export function QueueView({ workspace, commands }: { workspace: Workspace; commands: Commands }) {
  const { listing, actions, selection, select } = workspace
  const { source, articles } = listing
  const disabled = actions.busy || !source?.configured
  const cannotCreate = disabled || listing.loading || listing.error !== '' || selection.length === 0

  const buttons = (position: 'top' | 'bottom') => (
    <>
      <Button
        icon="send"
        data-testid={`schedule-${position}`}
        disabled={cannotCreate}
        onClick={() => commands.publishSelection('scheduled')}
      >
        排期发布
      </Button>
      <Button
        kind="primary"
        soft={position === 'top'}
        icon="zap"
        data-testid={`publish-${position}`}
        disabled={cannotCreate}
        onClick={() => commands.publishSelection('queue')}
      >
        立即发布
      </Button>
    </>
  )

  return (
    <>
      {!desktopBridge()?.publishing?.queueStatus && (
        <Note>请使用桌面客户端的发布助手；自动处理未完成时，可以在平台手动继续。</Note>
      )}
      {listing.loaded && !listing.accounts.some(({ bound }) => bound) && (
        <Note tone="warning">
          还没有可用的发布账号，<Link to="/platform-accounts">请先绑定平台账号</Link>。
        </Note>
      )}
      <div className="vyr-actions dense muted gap-x-3" data-testid="publish-selection">
        {source && (
          <Chip tone={source.configured ? 'success' : 'warning'}>
            {keySourceStatusText(source)}
          </Chip>
        )}
        <span>
          {listing.loading ? '同步中…' : `共 ${listing.loaded ? articles.length : '—'} 篇`}
        </span>
        <span>
          已选择 <b className="num text-(--text)">{selection.length}</b> 篇
        </span>
        {source?.configured && <span>勾选文章后可批量立即发布或排期发布</span>}
        {source?.configured === false && (
          <Link className="text-warning underline" to="/article-api-settings">
            {source.unavailable
              ? '已保存的文章同步 API Key 已失效，请重新配置'
              : '请先在左侧「文章 API 设置」配置文章同步 API Key'}
          </Link>
        )}
        <div className="vyr-actions ml-auto">{buttons('top')}</div>
      </div>
      <ArticlePublishList
        listing={listing}
        selected={selection}
        disabled={disabled}
        onSelect={select}
        onPreview={commands.openArticleView}
        onPublish={commands.publishArticle}
        onManageTask={commands.openTaskFromChip}
      />
      {selection.length > 0 && (
        <SelectionBar
          data-publish-toolbar
          summary={
            <>
              <b className="block">{`已选择 ${selection.length} 篇文章`}</b>
              <span className="cap soft block">{`共 ${articles.length} 篇同步文章，选择目标平台账号批量提交`}</span>
            </>
          }
        >
          {buttons('bottom')}
        </SelectionBar>
      )}
    </>
  )
}
