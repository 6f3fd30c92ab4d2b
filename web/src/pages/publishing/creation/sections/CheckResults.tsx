import type { MaterialCheck } from '../../../../contracts/preflight/material-check.ts'
import type { MaterialPreflightReply } from '../../../../contracts/preflight/preflight.ts'
import type { TitleCheck } from '../../../../contracts/preflight/title-check.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Note } from '../../../../ui/status/Note.tsx'

/** What the service's check has found, article by article. */

const MIB = 1024 * 1024

interface ResultsProps {
  onCheckAgain: () => void
}

export function ImageResults({
  check,
  onCheckAgain,
}: ResultsProps & { check: MaterialPreflightReply }) {
  const isTextOnly = check.imageCheck?.policy === 'text-only'
  return (
    <div ref={reveal} className="grid gap-2">
      {check.imageCheck?.checks.map(({ articleId, ready, count, bytes, issues }) => {
        const summary = isTextOnly
          ? `将省略 ${count} 张正文配图`
          : `已核对 ${count} 张配图，共 ${(bytes / MIB).toFixed(2)} MiB`
        const title = check.checks.find((material) => material.articleId === articleId)?.title
        return (
          <Result
            key={articleId}
            ready={ready}
            title={title ?? '所选文章'}
            lines={ready ? [summary] : issues}
          />
        )
      })}
      <Again label="图片已修改，重新检查" onClick={onCheckAgain} />
    </div>
  )
}

export function MaterialResults({
  check,
  onCheckAgain,
}: ResultsProps & { check?: MaterialPreflightReply }) {
  return (
    <section>
      <p className="cap muted">
        携程文章默认使用企业资料中的公司地址作为发布地点，创建任务时保存。配图的拍摄地点不会替换公司地址，也不要求每张图有相同拍摄信息。
      </p>
      {check?.checks.map((material) => (
        <Result key={material.articleId} {...material} lines={describeMaterial(material)} />
      ))}
      {check?.checks.every(({ ready }) => ready) && (
        <p className="dense">请核对文章发布地点，确认后加入队列。</p>
      )}
      {check && <Again label="企业资料或素材已修改，重新检查" onClick={onCheckAgain} />}
    </section>
  )
}

function describeMaterial({ ready, issues, materials }: MaterialCheck): string[] {
  const lines: string[] = []
  if (materials.version === 2) {
    const { name, address } = materials.publicationLocation
    lines.push(`文章发布地点：${name || '待填写'}（${address || '请完善企业地址'}）`)
  }
  if (!ready) return [...lines, ...issues.map(({ name, message }) => `${name}：${message}`)]

  const taken = materials.capturedOn
    ? `照片日期参考：${materials.capturedOn}。`
    : '未从配图推断拍摄日期。'
  lines.push(`${materials.images.length} 张配图。${taken}`)
  if (materials.version === 2) {
    lines.push(`本篇拍摄日期：${materials.publicationDate || '未填写，将等待用户补全'}。`)
  }
  return lines
}

export function TitleResults({
  checks,
  passes,
  onCheckAgain,
}: ResultsProps & { checks: readonly TitleCheck[]; passes: boolean }) {
  return (
    <section>
      {checks.map(({ articleId, ready, sourceTitle, finalTitle, issues }) => (
        <Result
          key={articleId}
          ready={ready}
          title={`小红书最终标题：${finalTitle}`}
          lines={[
            `来源标题：${sourceTitle}`,
            ...(ready ? ['标题符合限制，将按此标题创建任务。'] : issues),
          ]}
        />
      ))}
      {passes && <p className="dense">请核对以上最终标题，确认后加入队列。</p>}
      <Again label="重新检查发布信息" onClick={onCheckAgain} />
    </section>
  )
}

function Result({
  ready,
  title,
  lines,
}: {
  ready: boolean
  title: string
  lines: readonly string[]
}) {
  return (
    <Note tone={ready ? 'success' : 'danger'}>
      <b>{title}</b>
      <p className="soft whitespace-pre-line">{lines.join('\n')}</p>
    </Note>
  )
}

function Again({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <Button small kind="quiet" icon="refresh-cw" className="justify-self-start" onClick={onClick}>
      {label}
    </Button>
  )
}

/** The results appear at the far end of a long form, in answer to a button that is always in view. */
function reveal(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'start' })
}
