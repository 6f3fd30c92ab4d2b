/*
 * Fetches the text of knowledge entries on demand and shows one of them under a row of toggle
 * buttons. The hook keeps a cache of promises and hands out a reading function, so the component
 * that calls the hook decides how long texts are kept. Which entry is open is the parent's state
 * too: a click reports the new id, or undefined to close, and the text is asked for once that
 * entry is rendered.
 */
import { useState } from 'react'
import { ConsoleApi } from '../../../../api/index.ts'
import { useResource } from '../../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'

export type KnowledgeTexts = (id: string) => Promise<string>

/** Reads each text once. One that couldn't be read is asked for again. */
export function useKnowledgeTexts(): KnowledgeTexts {
  // The map is filled in place and its setter is dropped, because a new cache entry needs no
  // rendering.
  const [texts] = useState(() => new Map<string, Promise<string>>())
  return (id) => {
    // The promise is cached, not its text, so two requests for one id share a single call even
    // while it is still running.
    const text =
      texts.get(id) ??
      ConsoleApi.knowledgeById(id).then(
        ({ content }) => content || '（该知识条目暂无正文）',
        (error: unknown) => {
          // A rejected promise left in the map would answer each retry with the old failure.
          // Throwing again lets the caller still see the error.
          texts.delete(id)
          throw error
        },
      )
    texts.set(id, text)
    return text
  }
}

interface Entry {
  id: string
  title: string
}

interface KnowledgeComparisonProps {
  entries: Entry[]
  texts: KnowledgeTexts
  openId: string | undefined
  onOpen: (id: string | undefined) => void
}

/** The latest text of the knowledge that a module was written from. */
export function KnowledgeComparison({ entries, texts, openId, onOpen }: KnowledgeComparisonProps) {
  const shown = entries.find(({ id }) => id === openId)
  return (
    <div className="grid justify-items-start gap-2 rounded-lg bg-inset p-3">
      <p className="soft cap">关联知识已更新（可点开对照最新正文，0 算力修改下方文案）：</p>
      {entries.map(({ id, title }) => (
        <button
          key={id}
          type="button"
          className="vyr-website-pill text-left"
          aria-expanded={id === openId}
          onClick={() => onOpen(id === openId ? undefined : id)}
        >
          {title} · {id === openId ? '收起正文' : '对照最新正文'}
        </button>
      ))}
      {shown && <LatestText entry={shown} texts={texts} />}
    </div>
  )
}

function LatestText({ entry: { id, title }, texts }: { entry: Entry; texts: KnowledgeTexts }) {
  const text = useResource(`knowledge-text ${id}`, () => texts(id), { failure: '读取知识正文失败' })
  return (
    <div className="dense grid w-full gap-1">
      <b>{title}（品牌知识库最新正文）</b>
      <InlineMessage ok={false} text={text.error} />
      <p className="soft max-h-56 overflow-y-auto whitespace-pre-wrap wrap-anywhere">
        {text.loading ? '正在读取最新知识正文…' : text.data}
      </p>
    </div>
  )
}
