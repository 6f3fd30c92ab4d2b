import { useState } from 'react'
import { formatRecentBeijingTime } from '../../domain/time/beijing-time.ts'
import { HOUR_MS } from '../../domain/time/durations.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Input } from '../../ui/controls/Field.tsx'
import { InlineForm } from '../../ui/controls/InlineForm.tsx'
import { SearchBox } from '../../ui/controls/SearchBox.tsx'
import { focusOnMount } from '../../ui/focus/focus-on-mount.ts'
import { useDelayedSearch } from '../../ui/hooks/use-delayed-search.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { Chip } from '../../ui/status/Chip.tsx'

const ARTICLES = [
  { title: '三口之家的净水器怎么选？', hoursAgo: 0, look: 'is-selected' },
  { title: '商用直饮机的维护成本怎么比较？', hoursAgo: 24, look: 'is-attention' },
  { title: '厨下净水器安装前要预留哪些水电位？', hoursAgo: 240, look: undefined },
].map(({ hoursAgo, ...article }) => ({
  ...article,
  syncedAt: new Date(Date.now() - hoursAgo * HOUR_MS).toISOString(),
}))

/** Rows that tell a story, with a search that waits and a form in a row. */
export function RowSamples() {
  const search = useDelayedSearch(250)
  const shown = ARTICLES.filter(({ title }) => title.includes(search.wanted))
  return (
    <Card
      title="列表 vyr-rows, InlineForm"
      actions={
        <SearchBox compact value={search.typed} onChange={search.setTyped} placeholder="搜索标题" />
      }
    >
      <div className="vyr-subbar">
        <CheckBox mixed readOnly checked={false}>
          选择本页
        </CheckBox>
        <span className="muted">共 {shown.length} 篇</span>
      </div>
      <ul className="vyr-rows">
        {shown.map((article) => (
          <ArticleRow key={article.title} {...article} />
        ))}
      </ul>
    </Card>
  )
}

function ArticleRow({ title, syncedAt, look }: (typeof ARTICLES)[number]) {
  const [editing, setEditing] = useState(false)
  const close = () => setEditing(false)
  return (
    <li className={look}>
      <CheckBox aria-label={`选择 ${title}`} readOnly checked={look === 'is-selected'} />
      {editing ? (
        <InlineForm className="flex flex-1 gap-2" onSubmit={close} onCancel={close}>
          <Input small ref={focusOnMount} aria-label="标题" defaultValue={title} />
          <Button small soft kind="primary" type="submit">
            保存
          </Button>
        </InlineForm>
      ) : (
        <>
          <div className="min-w-0 flex-1">
            <div className="flex items-center gap-2">
              <b className="truncate">{title}</b>
              {look === 'is-attention' && <Chip tone="warning">需处理 2</Chip>}
            </div>
            <p className="cap muted">同步于 {formatRecentBeijingTime(syncedAt)}</p>
          </div>
          <div className="vyr-row-actions">
            <Button small kind="quiet" onClick={() => setEditing(true)}>
              修改标题
            </Button>
          </div>
        </>
      )}
    </li>
  )
}
