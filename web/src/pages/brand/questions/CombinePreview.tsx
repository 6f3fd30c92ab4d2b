import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'

export function CombinePreview({ texts }: { texts: readonly string[] }) {
  const list = useFilteredPaging(texts, (text) => [text])
  return (
    <section className="grid min-w-0 grid-cols-1 content-start gap-2" aria-label="拼合预览">
      <b className="leading-7">拼合预览</b>
      {texts.length === 0 ? (
        <p className="muted dense">勾选关键词、前置修饰词或后缀词后生成预览</p>
      ) : (
        <>
          <SearchBox
            compact
            {...list.search}
            placeholder="搜索预览提问词"
            ariaLabel="搜索拼合预览"
          />
          {list.items.length === 0 && <p className="muted dense">没有匹配的预览项</p>}
          <div className="vyr-actions">
            {list.items.map((text) => (
              <Chip key={text} className="h-auto whitespace-normal">
                {text}
              </Chip>
            ))}
          </div>
          <PagerBar compact {...list.pager} label="拼合预览分页" unit="条预览" />
        </>
      )}
    </section>
  )
}
