/*
 * Compares the draft with the workspace's reply and tells the user which modules cite changed
 * knowledge and how much new knowledge isn't used yet. Below the message, one button per affected
 * module hands its page slug and position to the parent, which does the actual jump.
 */
import { Link } from 'react-router'
import { Note } from '../../../../ui/status/Note.tsx'
import type { WebsiteDesign } from '../model/design.ts'
import { affectedModules, unreferencedNewKnowledge } from '../model/knowledge-freshness.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'

interface KnowledgeBannerProps {
  workspace: DesignWorkspace
  draft: WebsiteDesign
  onLocate: (slug: string, index: number) => void
}

/** Leads to the modules whose knowledge has changed since the design was saved. */
export function KnowledgeBanner({ workspace, draft, onLocate }: KnowledgeBannerProps) {
  const affected = affectedModules(draft, workspace.reply)
  const added = unreferencedNewKnowledge(draft, workspace.reply).length
  // A part with a count of zero becomes false and is filtered out before joining. With 2 affected
  // modules and 0 additions, one sentence remains and no separator is written.
  const news = [
    affected.length > 0 &&
      `${affected.length} 个 AI 模块引用的知识已更新（可点下方直达 0 算力对照修改）`,
    added > 0 && `另有 ${added} 条新增知识尚未写入当前官网`,
  ].filter(Boolean)
  // With nothing to report, the whole note is left out.
  if (news.length === 0) return null

  // If there are just additions, the row of module buttons has no children and its empty:hidden
  // class removes it along with its margin.
  return (
    <Note role="status" data-website-knowledge-stale>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1.5">
        <p>品牌知识库有新变动：{news.join('；')}。</p>
        <Link to="/brand-knowledge">前往品牌知识库 →</Link>
        <button
          type="button"
          className="text-accent hover:underline"
          onClick={() => workspace.expandGeneration(true)}
        >
          展开 AI 重新生成整站
        </button>
      </div>
      <div className="vyr-actions mt-2 empty:hidden">
        {affected.map(({ page, index, title }) => (
          <button
            key={`${page.slug}:${index}`}
            type="button"
            className="vyr-website-pill"
            onClick={() => onLocate(page.slug, index)}
          >
            <span className="max-w-72 truncate">{`${page.title} · ${title}`}</span>
            <span className="text-accent">定位编辑 →</span>
          </button>
        ))}
      </div>
    </Note>
  )
}
