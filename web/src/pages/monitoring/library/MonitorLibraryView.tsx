import { useState } from 'react'
import { Link } from 'react-router'
import { usePlatformBrand } from '../../../features/platform-brand/platform-brand-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { BrandEditDialog } from '../shared/BrandEditDialog.tsx'
import { KeywordPanel } from './KeywordPanel.tsx'
import { QuestionPanel } from './QuestionPanel.tsx'
import { TaskList } from './TaskList.tsx'
import { useMonitorLibrary } from './use-monitor-library.ts'

/** Picks questions, sends them to the desktop through the service, and follows their answers. */
export function MonitorLibraryView() {
  const { brandMark } = usePlatformBrand()
  const library = useMonitorLibrary()
  const { overview, taskId, editedTask } = library
  const [keywordId, setKeywordId] = useState('')
  const keyword = overview.data?.keywords.find(({ id }) => id === keywordId)
  const reportPath = `/monitor/${encodeURIComponent(taskId)}`

  return (
    <div className="contents" data-monitor-web>
      <PageHeader
        title={`${brandMark} 监控`}
        description="实时监控品牌提问词在AI模型中的回答表现"
        actions={
          <>
            {taskId && keyword && (
              <Link
                className="vyr-btn-secondary"
                to={`${reportPath}?keyword=${encodeURIComponent(keyword.id)}`}
              >
                查看监控详情
              </Link>
            )}
            {taskId && (
              <Link className="vyr-btn-secondary" to={`${reportPath}#optimization`}>
                查看优化建议
              </Link>
            )}
            <Link className="vyr-btn-secondary" to="/monitor/monthly">
              客户月报
            </Link>
          </>
        }
      />
      {library.loadError && (
        <div className="vyr-actions">
          <InlineMessage ok={false} text={library.loadError} />
          {overview.error && (
            <Button small icon="refresh-cw" onClick={overview.reload}>
              重新加载
            </Button>
          )}
        </div>
      )}
      <TaskList library={library} />
      <Note data-monitor-notice>
        <b>AI引擎在桌面端本机执行</b>
        <p>
          网页端负责选择提问词、提交桌面端执行和查看结果；DeepSeek、豆包、通义、元宝、文心的登录状态请在桌面客户端「
          {brandMark}监控」页面完成。
        </p>
        <p className="text-warning">
          执行前请保持桌面客户端在线，并在客户端内确认所选 AI 引擎为已登录。
        </p>
      </Note>
      <div className="vyr-split">
        <KeywordPanel library={library} selectedId={keywordId} onSelect={setKeywordId} />
        <QuestionPanel key={keywordId} library={library} keyword={keyword} />
      </div>
      {editedTask && (
        <BrandEditDialog
          task={editedTask}
          note="保存后历史回执的是否提及标记保持原样；列表与详情展示按新品牌名匹配。在途作业不取消。"
          tasks={overview}
          onSaved={() => library.finishEditing(editedTask)}
          onClose={() => library.setEditedTask(undefined)}
        />
      )}
      <InlineMessage {...library.message} />
      {library.dialog}
    </div>
  )
}
