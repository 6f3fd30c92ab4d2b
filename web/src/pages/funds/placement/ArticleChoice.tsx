import { OfficialMediaApi } from '../../../api/official-media.ts'
import { parseMediaArticles } from '../../../contracts/official-media/quote.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar, useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { LOAD_FAILURE } from '../media-widgets.tsx'
import { htmlToPlainText } from '../plain-text.ts'

const PREVIEW_LENGTH = 140

const TYPE_LABELS = new Map([
  ['command_generated', '指令生成'],
  ['faq', 'FAQ'],
])

interface ArticleChoiceProps {
  search: string
  onSearch: (text: string) => void
  chosenId: string | undefined
  onChoose: (article: { id: string; title: string }) => void
}

export function ArticleChoice({ search, onSearch, chosenId, onChoose }: ArticleChoiceProps) {
  const articles = useResource(
    `media articles ${search}`,
    (signal) => OfficialMediaApi.articles(search, signal).then(parseMediaArticles),
    { failure: LOAD_FAILURE },
  )
  const paging = useLocalPaging(articles.data ?? [], search.trim())

  return (
    <Card className="wide:col-span-8" aria-label="选择稿件">
      <div className="vyr-card-head">
        <SearchBox
          className="w-80"
          placeholder="搜索系统生成的文章"
          value={search}
          onChange={onSearch}
        />
      </div>
      {articles.loading && <ListSkeleton label="加载文章…" />}
      {articles.error && <LoadFailure text={articles.error} onRetry={articles.reload} />}
      {articles.data?.length === 0 && <EmptyState icon="file-text" text="暂无系统生成文章" />}
      <ul className="vyr-rows">
        {paging.items.map(({ id, title, type, content }) => (
          <li key={id} className={id === chosenId ? 'is-selected' : undefined}>
            <button
              type="button"
              className="grid min-w-0 flex-1 grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 text-left"
              aria-pressed={id === chosenId}
              onClick={() => onChoose({ id, title })}
            >
              <span className="row-span-2 grid size-5 place-items-center rounded-full border border-line-strong text-accent">
                {id === chosenId && <Icon name="check" size={14} />}
              </span>
              <b className="wrap-anywhere">{title}</b>
              <Chip className="row-span-2">{TYPE_LABELS.get(type) ?? '文章'}</Chip>
              <span className="muted cap truncate">
                {htmlToPlainText(content).trim().slice(0, PREVIEW_LENGTH) || '暂无正文'}
              </span>
            </button>
          </li>
        ))}
      </ul>
      <PagerBar {...paging.pager} label="投稿文章分页" unit="篇文章" />
    </Card>
  )
}
