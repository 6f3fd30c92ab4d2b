import type { MaterialSummary, PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { isSohuDeclaration, SOHU_DECLARATION_LABELS } from '../../../domain/publishing-options.ts'
import { Chip } from '../../../ui/status/Chip.tsx'

/** Stricter than other previews: not even an image is fetched from outside. */
const FRAME_HEAD = `<!doctype html>
<html lang="zh-CN">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; base-uri 'none'; form-action 'none'">
<style>html{scrollbar-width:thin;background:#fff;color:#000}body{margin:0;padding:16px;font:15px/1.8 sans-serif;overflow-wrap:anywhere}img{max-width:100%}</style>`

/** What was settled when the task was made and, during the review, the article as it will go out. */
export function ReviewedArticle({ snapshot }: { snapshot: PublishingTaskSnapshot }) {
  const { article, imagePolicy, sohuDeclaration, materialSummary } = snapshot
  const images = imagePolicy === 'text-only' ? '仅发文字（不使用正文配图）' : '保留正文配图'
  return (
    <div className="dense soft grid gap-2 wrap-anywhere empty:hidden">
      {imagePolicy && <p>{`本批已确认：${images}。平台必填封面与其他信息仍需核对。`}</p>}
      {isSohuDeclaration(sohuDeclaration) && (
        <p>{`搜狐创作声明：${SOHU_DECLARATION_LABELS[sohuDeclaration]}`}</p>
      )}
      {article && (
        <>
          <div className="vyr-actions">
            <Chip>{platformDisplayName(snapshot.platformKey)}</Chip>
            <Chip>{snapshot.accountName}</Chip>
            <Chip>{snapshot.declareAI ? '声明 AI 创作' : '未选择 AI 声明'}</Chip>
          </div>
          <h3 className="vyr-publish-title">{article.title}</h3>
          {article.sourceTitle && (
            <p>{`来源标题：${article.sourceTitle}。上方为本次任务已保存的小红书最终标题，重试会沿用该标题。`}</p>
          )}
          {materialSummary && (
            <p className="whitespace-pre-line">{describeMaterial(materialSummary)}</p>
          )}
          <iframe
            className="vyr-publish-frame h-[290px] scheme-light"
            title="审核文章正文"
            sandbox=""
            referrerPolicy="no-referrer"
            srcDoc={FRAME_HEAD + article.content}
          />
          <p className="cap muted">正文为创建任务时的快照，外部图片在本机审核中不加载。</p>
        </>
      )}
    </div>
  )
}

function describeMaterial({
  capturedOn,
  location,
  publicationLocation,
  publicationDate,
}: MaterialSummary): string {
  if (!publicationLocation)
    return `素材拍摄信息：${capturedOn} · ${location.name} · ${location.address}`
  return [
    `文章发布地点：${publicationLocation.name} · ${publicationLocation.address}`,
    `文章拍摄日期：${publicationDate || '未填写，需按文章实际情况补全'}`,
    `已保存创建任务时的文章配置。${capturedOn ? `配图日期参考：${capturedOn}` : '未从配图推断拍摄日期。'}`,
  ].join('\n')
}
