import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import {
  readBlacklist,
  readCompetitors,
  type Competitor,
} from '../../../contracts/monitoring/answer-sources.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LibraryStats } from '../shared/library-kit.tsx'
import { CompetitorList } from './CompetitorList.tsx'

/** The brands that answers name beside the user's. It starts anew for each question it is sent to. */
export function CompetitorsPage() {
  const question = useSearchParams()[0].get('question') ?? ''
  return <Competitors key={`${useSessionIdentity()} ${question}`} question={question} />
}

function Competitors({ question }: { question: string }) {
  const reading = useResource('competitors', loadCompetitors)
  const lists = reading.error ? undefined : reading.data
  const [showsBlacklist, setShowsBlacklist] = useState(false)
  const action = useAction([reading])
  const locked = action.busy || reading.locked

  const change = (write: () => Promise<unknown>) =>
    void action.run('操作失败，请重试', async (step) => {
      await step(write)
      reading.reload()
    })

  return (
    <>
      <PageHeader
        title="竞品库"
        description="汇总 VYR 监控中识别到的竞品品牌"
        actions={
          <>
            <Button
              icon="shield-ban"
              aria-expanded={showsBlacklist}
              onClick={() => setShowsBlacklist(!showsBlacklist)}
            >
              黑名单 {lists?.blacklist.length || ''}
            </Button>
            <Button
              icon="refresh-cw"
              disabled={action.busy || reading.loading}
              onClick={reading.reload}
            >
              刷新
            </Button>
          </>
        }
      />
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      <InlineMessage ok={false} text={reading.error} />
      <Figures pool={reading.loading ? undefined : (lists?.pool ?? [])} />
      {showsBlacklist && (
        <Blacklist
          names={lists?.blacklist}
          locked={locked}
          onRemove={(name) => change(() => ConsoleApi.removeCompetitorBlacklist(name))}
        />
      )}
      <CompetitorList
        pool={lists?.pool}
        firstSearch={question}
        locked={locked}
        onBlacklist={(name) => change(() => ConsoleApi.addCompetitorBlacklist(name))}
      >
        {reading.loading && <ListSkeleton label="正在加载竞品库" />}
        {reading.error && <EmptyState failed text="加载失败，请点击刷新重试" />}
      </CompetitorList>
    </>
  )
}

function Figures({ pool }: { pool?: Competitor[] }) {
  const mentions = pool?.reduce((sum, { mentionCount }) => sum + mentionCount, 0)
  const questionIds = pool?.flatMap(({ records }) => records.map(({ questionId }) => questionId))
  return (
    <LibraryStats
      columns={3}
      items={[
        ['竞品品牌', pool?.length, 'primary'],
        ['提及次数', mentions, 'cyan'],
        ['来源提问词', questionIds && new Set(questionIds).size, 'amber'],
      ]}
    />
  )
}

interface BlacklistProps {
  names?: string[]
  locked: boolean
  onRemove: (name: string) => void
}

function Blacklist({ names, locked, onRemove }: BlacklistProps) {
  return (
    <Card
      title="竞品黑名单"
      description="移入黑名单的竞品不会被后续监控采集重新写入竞品库。"
      actions={names && <span className="dense muted num">{names.length} 个</span>}
    >
      {names?.length === 0 && <p className="muted px-5 py-6 text-center">暂无黑名单竞品</p>}
      <ul className="vyr-rows">
        {names?.map((name) => (
          <li key={name}>
            <span className="min-w-0 flex-1 wrap-anywhere">{name}</span>
            <Button small kind="quiet" disabled={locked} onClick={() => onRemove(name)}>
              移出黑名单
            </Button>
          </li>
        ))}
      </ul>
    </Card>
  )
}

async function loadCompetitors() {
  const [pool, blacklist] = await Promise.all([
    ConsoleApi.competitors(),
    ConsoleApi.competitorBlacklist(),
  ])
  return { pool: readCompetitors(pool), blacklist: readBlacklist(blacklist) }
}
