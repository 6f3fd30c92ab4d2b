import { useEffect, useEffectEvent } from 'react'
import { classNames } from '../../../../ui/class-names.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Segment } from '../../../../ui/controls/Segment.tsx'
import { ModalDialog } from '../../../../ui/dialogs/ModalDialog.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { SiteFrame } from '../../preview/SiteFrame.tsx'
import { useSitePage } from '../../preview/use-site-page.ts'
import { pageOptions, PALETTE_OPTIONS, Pills, TEMPLATE_OPTIONS } from '../choice-controls.tsx'
import { loadTemplatePreview } from '../design-loaders.ts'
import { findPalette, findTemplate, withTemplate } from '../model/catalogue.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'
import type { GenerationChoices } from './use-generation-choices.ts'

export const CLOSED_GALLERY = {
  open: false,
  style: 'academy',
  palette: 'ocean',
  page: 'home',
  device: 'computer',
  /** The standard sample in place of the account's draft. */
  sample: false,
}
type GalleryView = typeof CLOSED_GALLERY

const DEVICES = [
  { value: 'computer', label: '电脑宽屏' },
  { value: 'phone', label: '手机 390px' },
]

interface TemplateGalleryProps {
  view: GalleryView
  onChange: (view: GalleryView) => void
  workspace: DesignWorkspace
  choices: GenerationChoices
}

/** Real pages of every template in every palette, free of charge. */
export function TemplateGallery({ view, onChange, workspace, choices }: TemplateGalleryProps) {
  const { open, style, palette, page, device, sample } = view
  const show = (changes: Partial<GalleryView>) => onChange({ ...view, ...changes })
  const query = { style, palette, page, sample: sample ? '1' : undefined }
  const preview = useSitePage({
    key: `website-template ${JSON.stringify(query)}`,
    load: (signal) => loadTemplatePreview(query, signal),
    failure: '加载模板预览失败',
    enabled: open,
  })

  const renderedPage = preview.current?.reply.page
  const followService = useEffectEvent((rendered: string) => show({ page: rendered }))
  useEffect(() => {
    if (renderedPage && renderedPage !== page) followService(renderedPage)
  }, [renderedPage, page])

  if (!open) return null
  const { draft, locked, notify } = workspace
  const info = preview.last?.reply
  const template = findTemplate(style)
  const name = template?.name ?? style
  const close = () => show({ open: false })

  const apply = () => {
    if (draft) workspace.editDraft({ ...withTemplate(draft, style), palette })
    close()
    notify(`已免费将当前草稿切换为「${name}」模板与所选配色（0 算力），保存草稿后即可发布上线。`)
  }
  const take = () => {
    choices.chooseStyle(style)
    choices.change({ palette })
    workspace.expandGeneration(true)
    close()
    const colours = findPalette(palette)?.name ?? palette
    notify(`已选定「${name}」模板与「${colours}」配色，点击生成设计草稿即可按此风格创建。`, true)
  }

  return (
    <ModalDialog
      closeOnBackdrop
      title="官网模板实时预览（0 算力）"
      className="vyr-design-gallery"
      closeLabel="关闭预览"
      width={1240}
      onClose={close}
    >
      <p className="soft dense">
        {info?.source === 'account-draft'
          ? '正在用您当前账号的真实草稿内容套用不同模板与配色对比效果。'
          : '正在展示该模板的标准真实网页排版（已自动带入您的品牌资料与相册图）。'}
      </p>
      <div className="vyr-actions justify-between">
        <Segment<string>
          label="切换预览模板"
          options={TEMPLATE_OPTIONS}
          value={style}
          onChange={(chosen) => show({ style: chosen, page: 'home' })}
        />
        <Pills
          label="切换预览配色"
          options={PALETTE_OPTIONS}
          value={palette}
          onChange={(chosen) => show({ palette: chosen })}
        />
      </div>
      <div className="vyr-actions">
        {info && info.pages.length > 0 && (
          <Pills
            label="模板预览页面"
            options={pageOptions(info.pages)}
            value={page}
            onChange={(chosen) => show({ page: chosen })}
          />
        )}
        <span className="flex-1" />
        {(info?.hasDraft || draft) && (
          <Button
            small
            kind="quiet"
            aria-pressed={sample}
            onClick={() => show({ sample: !sample, page: 'home' })}
          >
            {sample ? '切回我的草稿内容' : '查看行业标准样板'}
          </Button>
        )}
        <Segment
          label="模板预览视口"
          options={DEVICES}
          value={device}
          onChange={(chosen) => show({ device: chosen })}
        />
      </div>
      <InlineMessage ok={false} text={preview.error} />
      <SiteFrame
        title="官网模板实时预览"
        className={classNames(
          'min-h-40 flex-1 rounded-lg border border-line',
          preview.loading && info && 'opacity-60',
        )}
        document={preview.last?.document}
        mobile={device === 'phone'}
        placeholder={preview.loading ? '正在渲染真实模板页面…' : '暂无预览内容'}
      />
      <div className="vyr-actions">
        <p className="soft dense flex-[1_1_240px]">{template?.summary}</p>
        {!locked && (
          <Button kind={draft ? 'secondary' : 'primary'} onClick={take}>
            设为重新生成模板
          </Button>
        )}
        {!locked && draft && (
          <Button kind="primary" onClick={apply}>
            免费应用到当前草稿（0 算力）
          </Button>
        )}
      </div>
    </ModalDialog>
  )
}
