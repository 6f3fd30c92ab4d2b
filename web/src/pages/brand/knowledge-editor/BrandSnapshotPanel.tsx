import { useState } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import { knowledgeFromBrandProfile } from '../../../contracts/brand/brand-knowledge.ts'
import { currentOwner } from '../../../session/owner.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { type Action, TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import type { KnowledgeEditor } from './use-knowledge-editor.ts'

const READ_LIMIT_MS = 15_000
const REPLACE_QUESTION =
  '用预览资料替换草稿的标题、正文、来源和分类？现有图片与关联相册会保留，点击保存后才写入知识库并计费。'

type Snapshot = ReturnType<typeof knowledgeFromBrandProfile>

/** Offers the saved brand profile as the first text of an item. It saves and charges nothing. */
export function BrandSnapshotPanel({ editor }: { editor: KnowledgeEditor }) {
  const action = useAction(TOUCHES_NOTHING)
  const { confirm, dialog } = useConfirm()
  const [snapshot, setSnapshot] = useState<Snapshot>()
  const isReading = action.running === 'read'

  const read: Action = async (step, signal) => {
    setSnapshot(undefined)
    const late = AbortSignal.timeout(READ_LIMIT_MS)
    try {
      const profile = await step(() =>
        ConsoleApi.brand({ signal: AbortSignal.any([signal, late]) }),
      )
      setSnapshot(
        knowledgeFromBrandProfile(profile, currentOwner().userId, new Date().toISOString()),
      )
    } catch (error) {
      throw late.aborted ? new Error('读取超时，请重新读取品牌资料') : error
    }
  }
  const apply = (offered: Snapshot) =>
    action.run('', async (step) => {
      const keys = ['title', 'content', 'source'] as const
      const { draft } = editor
      const overwrites =
        keys.some((key) => draft[key] !== '') && keys.some((key) => draft[key] !== offered[key])
      if (!overwrites || (await step(() => confirm(REPLACE_QUESTION))))
        editor.applySnapshot(offered)
    })

  return (
    <fieldset className="vyr-evidence col-span-full grid min-w-0 gap-2" disabled={editor.conflict}>
      <h2>从已保存的企业资料开始</h2>
      <p className="soft dense">
        读取品牌名称、公司、行业和简介，核对后填入知识草稿。这里只读取和填入，保存知识仍按下方按钮显示的算力计费。
      </p>
      <p className="cap muted">
        联系方式、Logo和二维码不自动带入；可在下方关联企业相册。资料为当前保存的快照，后续品牌修改不会覆盖已有知识或指令。
      </p>
      {snapshot && (
        <div className="border-y border-line py-2">
          <p className="dense wrap-anywhere whitespace-pre-line">{snapshot.content}</p>
          <p className="cap muted">{snapshot.source}</p>
        </div>
      )}
      <InlineMessage text={action.error} ok={false} />
      <div className="vyr-actions">
        <Button
          small
          busy={isReading}
          onClick={() => void action.look('读取品牌资料失败', read, 'read')}
        >
          {isReading ? '读取中…' : `${snapshot ? '重新' : ''}读取品牌资料`}
        </Button>
        {snapshot && (
          <Button small kind="primary" soft onClick={() => void apply(snapshot)}>
            填入知识草稿
          </Button>
        )}
        <Link className="dense" inert={editor.locked || isReading} to="/brand-profile">
          查看品牌与联系方式
        </Link>
      </div>
      {dialog}
    </fieldset>
  )
}
