import { useState } from 'react'
import type { AffixKind, WordEntry } from '../../../contracts/brand/words.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { AFFIX_KINDS } from './affix-kinds.ts'

interface AffixListProps {
  kind: AffixKind
  words: Resource<WordEntry[]>
  locked: boolean
  onDelete: (word: WordEntry) => void
}

export function AffixList({ kind, words, locked, onDelete }: AffixListProps) {
  const { noun, title } = AFFIX_KINDS[kind]
  const [source, setSource] = useState('all')
  const all = words.data ?? []
  const list = useFilteredPaging(
    all.filter((word) => source === 'all' || word.source === source),
    ({ word }) => [word],
    source,
  )
  const noWords = all.length ? `没有匹配的${noun}` : `暂无${noun}，可手动添加或生成常见词`

  return (
    <Card className="wide:col-span-8">
      <div className="vyr-card-head">
        <SearchBox {...list.search} placeholder={`搜索${noun}`} />
        <Select
          aria-label={`${noun}来源`}
          value={source}
          onChange={(event) => setSource(event.target.value)}
        >
          <option value="all">全部来源</option>
          <option value="manual">手动</option>
          <option value="generated">生成</option>
        </Select>
        <span className="muted dense num ml-auto">
          {words.data && `${list.matching.length}/${all.length}`}
        </span>
      </div>
      {words.loading && <ListSkeleton label={`正在加载${title}`} />}
      {!words.loading && list.items.length === 0 && (
        <EmptyState
          icon="tag"
          failed={words.error !== ''}
          text={words.error ? '词库加载失败，请刷新重试' : noWords}
        />
      )}
      <ul className="vyr-rows grid sm:grid-cols-2 sm:*:last:odd:col-span-2 sm:*:last:odd:pr-[calc(50%+16px)]">
        {list.items.map((entry) => (
          <li key={entry.id} data-affix-word={entry.word}>
            <span className="min-w-0 wrap-anywhere">{entry.word}</span>
            <Chip>{entry.source === 'manual' ? '手动' : '生成'}</Chip>
            <IconButton
              className="ml-auto shrink-0"
              icon="trash-2"
              label={`删除${noun}`}
              aria-description={entry.word}
              disabled={locked}
              onClick={() => onDelete(entry)}
            />
          </li>
        ))}
      </ul>
      <PagerBar {...list.pager} label={`${title}分页`} unit="个词" />
    </Card>
  )
}
