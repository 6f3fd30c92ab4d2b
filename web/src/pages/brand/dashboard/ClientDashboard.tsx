import { ConsoleApi } from '../../../api/index.ts'
import { MerchantGuideNextLink } from '../../../features/merchant-guide/MerchantGuideNextLink.tsx'
import { BarChart } from '../../../ui/charts/BarChart.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { figureText } from '../figure-text.ts'
import { readClientDashboard } from './dashboard-replies.ts'

const FIGURES = [
  ['platformCount', '发布平台数'],
  ['accountCount', '平台账号数'],
  ['successCount', '发布成功'],
  ['failedCount', '需要处理'],
] as const

const QUEUE_FIGURES = [
  ['availableArticles', '可继续发布文章'],
  ['scheduledArticles', '已排期待发布'],
  ['publishedArticles', '已发表文章'],
] as const

/** How publishing from this client goes. */
export function ClientDashboard() {
  const { data, error, loading, reload } = useResource('desktop-dashboard', () =>
    ConsoleApi.desktopDashboard().then(readClientDashboard),
  )
  const unread = (what: string) =>
    loading ? (
      <EmptyState loading text="加载中…" />
    ) : (
      <EmptyState failed text={`暂时无法读取${what}`} />
    )

  return (
    <>
      <PageHeader
        title="客户端仪表盘"
        description="查看平台授权、文章发布队列和发布结果走势。"
        actions={<MerchantGuideNextLink />}
      />
      {error && (
        <div className="vyr-actions">
          <InlineMessage text={error} ok={false} />
          <Button small icon="refresh-cw" onClick={reload}>
            重新加载
          </Button>
        </div>
      )}
      <Card className="vyr-figures" aria-label="概览">
        {FIGURES.map(([key, label]) => (
          <Stat key={key} label={label} value={figureText(data?.stats[key])} />
        ))}
      </Card>
      <div className="vyr-cols items-stretch">
        <Card padded className="wide:col-span-8" title="近 14 天发布走势">
          {data ? (
            <BarChart
              label="近 14 天发布走势"
              rows={data.trend}
              series={[
                { key: 'failed', name: '需要处理', tone: 'bad' },
                { key: 'success', name: '成功', tone: 'good' },
              ]}
            />
          ) : (
            unread('发布走势')
          )}
        </Card>
        <Card className="flex flex-col wide:col-span-4" title="队列状态">
          <ul className="vyr-rows grid flex-1">
            {QUEUE_FIGURES.map(([key, label]) => (
              <li key={key} className="justify-between">
                <span className="soft">{label}</span>
                <b className="num text-xl">{figureText(data?.stats[key]) ?? '—'}</b>
              </li>
            ))}
          </ul>
        </Card>
      </div>
      <Card className="overflow-hidden" title="发布平台统计">
        {data?.platforms.length ? (
          <ul className="vyr-rows -mr-px -mb-px grid *:border-r grid-cols-2 wide:grid-cols-3">
            {data.platforms.map(({ key, name, succeeded, failed }) => (
              <li key={key} className="justify-between">
                {name}
                <span className="soft dense num">
                  成功 {succeeded} / 待处理 {failed}
                </span>
              </li>
            ))}
          </ul>
        ) : data ? (
          <EmptyState icon="send" text="暂无发布任务" />
        ) : (
          unread('发布平台统计')
        )}
      </Card>
    </>
  )
}
