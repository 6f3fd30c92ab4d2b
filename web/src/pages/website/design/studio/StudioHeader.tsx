/*
 * Shows the state of the draft and the actions on it: compare, discard, save and publish. What is
 * offered follows mainly from whether there are unsaved edits, which decides the status text, the
 * hint, the discard button and which of save and publish stands out. The header changes nothing
 * itself, except that discarding calls the workspace directly; the other actions go to the parent.
 */
import { Button } from '../../../../ui/controls/Button.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { SwatchDot } from '../choice-controls.tsx'
import { draftSwatch, findTemplate } from '../model/catalogue.ts'
import type { WebsiteDesign } from '../model/design.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'

interface StudioHeaderProps {
  workspace: DesignWorkspace
  draft: WebsiteDesign
  wide: boolean
  /** The saved draft is on the stage, with its token. */
  canPublish: boolean
  onToggleWide: () => void
  onCompare: () => void
  onSave: () => void
  onPublish: () => void
}

/**
 * The four callbacks are collected in one object, so a handler reads as on.onSave.
 */
export function StudioHeader({ workspace, draft, wide, canPublish, ...on }: StudioHeaderProps) {
  const { reply, edit, locked, busy } = workspace
  const dirty = edit.isEdited
  // May find nothing for the draft's style; the chip with template and palette is then left out.
  const template = findTemplate(draft.style)
  const swatch = draftSwatch(draft)
  // Unsaved edits take precedence over an outdated draft. With both, the text speaks of the edits,
  // while the chip has the warning tone in either case.
  let state = dirty ? '有未保存编辑 · 实时预览中' : '已保存 · 可直接发布'
  if (workspace.outdated && !dirty) state = '最新草稿尚未读取'

  // Saving needs edits that haven't been overtaken, publishing needs a token from the stage, and a
  // locked workspace stops both. The primary look moves from publish to save as soon as there are
  // edits, so the next step in the order stands out.
  return (
    <header className="vyr-design-head">
      <div className="min-w-0">
        <div className="vyr-actions">
          <h2>设计草稿工作台</h2>
          <Chip>草稿 v{reply.version}</Chip>
          {template && (
            <Chip>
              <SwatchDot swatch={swatch} />
              {template.name} · {swatch.name}
            </Chip>
          )}
          <Chip tone={dirty || workspace.outdated ? 'warning' : 'success'}>{state}</Chip>
        </div>
        <p className="soft cap mt-1">
          {dirty
            ? '右侧修改已在画布实时渲染，确认无误后请先点「保存草稿」再发布上线。'
            : '左侧实时预览与右侧编排同步联动；切换模板、配色与顺序完全免费。'}
        </p>
      </div>
      <div className="vyr-actions gap-1.5">
        <Button
          small
          kind="quiet"
          title="切换左右分栏工作台或上下宽屏预览"
          onClick={on.onToggleWide}
        >
          {wide ? '切回分栏编辑' : '宽屏大预览'}
        </Button>
        <Button small kind="quiet" disabled={locked} onClick={on.onCompare}>
          对比全部模板
        </Button>
        {dirty && (
          <Button
            small
            kind="quiet"
            disabled={locked}
            onClick={() => void workspace.discardEdits()}
          >
            还原未保存修改
          </Button>
        )}
        <Button
          kind={dirty ? 'primary' : 'secondary'}
          busy={busy === 'save'}
          disabled={locked || !dirty || edit.isOvertaken}
          onClick={on.onSave}
        >
          保存草稿
        </Button>
        <Button
          kind={dirty ? 'secondary' : 'primary'}
          busy={busy === 'publish'}
          disabled={locked || !canPublish}
          onClick={on.onPublish}
        >
          发布已预览草稿
        </Button>
      </div>
    </header>
  )
}
