import { Link } from 'react-router'
import { path } from '../../../api/call.ts'
import type { KeywordRecord } from '../../../contracts/brand/keywords.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'

interface KeywordTableProps {
  keywords: readonly KeywordRecord[]
  questionCount: (keyword: KeywordRecord) => number
  locked: boolean
  onDelete: (keyword: KeywordRecord) => void
}

export function KeywordTable({ keywords, questionCount, locked, onDelete }: KeywordTableProps) {
  const columns: Column<KeywordRecord>[] = [
    {
      title: '行业关键词',
      long: true,
      render: ({ id, keyword }) => (
        <Link
          className="line-clamp-2 font-semibold text-inherit"
          title={keyword}
          to={path`/brand-keywords/${id}`}
        >
          {keyword}
        </Link>
      ),
    },
    {
      title: '状态',
      width: 140,
      render: ({ status }) =>
        status === 'paused' ? (
          <Chip tone="neutral">已暂停</Chip>
        ) : (
          <Chip tone="success" look="bare">
            优化中
          </Chip>
        ),
    },
    { title: '内容数', end: true, width: 110, render: ({ contentCount }) => contentCount },
    {
      title: '提问词',
      end: true,
      width: 110,
      render: (keyword) => (
        <Link
          className="inline-block min-w-6"
          title="查看提问词列表"
          to={path`/brand-keywords/questions?keywordId=${keyword.id}`}
        >
          {questionCount(keyword)}
        </Link>
      ),
    },
    {
      title: '操作',
      end: true,
      width: 220,
      render: (keyword) => (
        <div className="vyr-row-actions">
          <Link className="vyr-btn-quiet is-s" to={path`/brand-keywords/${keyword.id}/generate`}>
            <Icon name="sparkles" size={14} />
            生成提问词
          </Link>
          <IconButton
            icon="trash-2"
            title="删除"
            label={`删除行业关键词 ${keyword.keyword}`}
            disabled={locked}
            onClick={() => onDelete(keyword)}
          />
        </div>
      ),
    },
  ]
  return <DataTable label="行业关键词" columns={columns} rows={keywords} rowKey={({ id }) => id} />
}
