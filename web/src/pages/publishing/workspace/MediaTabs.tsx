import { useNavigate, useSearchParams } from 'react-router'
import { Tab, Tabs } from '../../../ui/controls/Tabs.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { DouyinVideoWorkspace } from '../videos/DouyinVideoWorkspace.tsx'
import { QueueView } from '../articles/QueueView.tsx'
import type { Commands } from './use-commands.ts'
import type { Workspace } from './use-workspace.ts'

/** What can be published: articles, or videos for Douyin. The address keeps the choice. */
export function MediaTabs({ workspace, commands }: { workspace: Workspace; commands: Commands }) {
  const [query, setQuery] = useSearchParams()
  const navigate = useNavigate()
  const showsVideos = query.get('media') === 'video'

  const show = (media: 'article' | 'video') => {
    const next = new URLSearchParams(query)
    if (media === 'video') next.set('media', media)
    else next.delete('media')
    setQuery(next)
  }

  return (
    <>
      <Tabs label="发布内容类型">
        <Tab
          data-publish-media-tab="article"
          selected={!showsVideos}
          onClick={() => show('article')}
        >
          <Icon name="file-text" /> 文章 / 图文发布
        </Tab>
        <Tab data-publish-media-tab="video" selected={showsVideos} onClick={() => show('video')}>
          <Icon name="play" /> 抖音视频发布
        </Tab>
      </Tabs>
      {showsVideos ? (
        <DouyinVideoWorkspace
          onTasksChanged={workspace.refresh}
          onOpenRecords={() => void navigate('/publishing/records')}
          onManageTask={commands.recoverTask}
        />
      ) : (
        <QueueView workspace={workspace} commands={commands} />
      )}
    </>
  )
}
