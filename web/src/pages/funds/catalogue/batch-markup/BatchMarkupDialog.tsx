import { useState } from 'react'
import { OfficialMediaApi } from '../../../../api/official-media.ts'
import { MEDIA_CATEGORIES } from '../../../../contracts/official-media/labels.ts'
import {
  parsePricingPreview,
  type PricingPreview,
} from '../../../../contracts/official-media/pricing.ts'
import { keyOf } from '../../../../contracts/readers.ts'
import { newRequestId } from '../../../../domain/request-id.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { useAction, type Touched } from '../../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { LOAD_FAILURE, MediaDialog, yuan } from '../../media-widgets.tsx'
import {
  buildPricingRule,
  NEW_RULE_FORM,
  type PricingScope,
  type RuleForm,
} from './pricing-rule.ts'
import { RuleFields } from './RuleFields.tsx'

/** Only a rule that was previewed can be applied, and only under the id that came with the preview. */
interface Previewed {
  rule: object
  preview: PricingPreview
  requestId: string
}

interface BatchMarkupDialogProps {
  scope: PricingScope
  catalogue: Touched
  onClose: () => void
}

export function BatchMarkupDialog({ scope, catalogue, onClose }: BatchMarkupDialogProps) {
  const [form, setForm] = useState(NEW_RULE_FORM)
  const [previewed, setPreviewed] = useState<Previewed>()
  const action = useAction([catalogue])

  const edit = (edited: RuleForm) => {
    setForm(edited)
    setPreviewed(undefined)
  }

  const showPreview = () =>
    action.look(
      LOAD_FAILURE,
      async (step, signal) => {
        setPreviewed(undefined)
        const rule = buildPricingRule(form, scope)
        const reply = await step(() => OfficialMediaApi.previewPrices(rule, signal))
        setPreviewed({ rule, preview: parsePricingPreview(reply), requestId: newRequestId() })
      },
      'preview',
    )

  const apply = ({ requestId, rule, preview: { snapshot } }: Previewed) =>
    action.run(
      '没有收到写入结果，售价可能已经更新。再次点击“确认写入”会继续同一次写入',
      async (step, signal) => {
        const body = { requestId, rule, snapshot }
        await step(() => OfficialMediaApi.applyPrices(body, signal))
        catalogue.reload()
        onClose()
      },
      'apply',
    )

  return (
    <MediaDialog title="批量调整差价" busy={action.busy} closeOnBackdrop={false} onClose={onClose}>
      <p className="wrap-anywhere">
        {form.kind === 'percent' ? scopeText(scope) : '按采购价或地区匹配，未命中的媒体保持原价。'}
      </p>
      <Note>
        这是一次性写入，确认时锁定预览时的采购价和版本；期间如有价格变化，整批都会被拒绝。已提交的订单保持原价。
      </Note>
      <fieldset className="grid min-w-0 gap-4" disabled={action.busy}>
        <RuleFields form={form} onChange={edit} />
      </fieldset>
      {previewed && <PreviewSummary preview={previewed.preview} />}
      <div className="vyr-feedback-actions items-center">
        <div className="min-w-0 flex-1">
          <InlineMessage {...action.message} />
        </div>
        <Button disabled={action.busy} onClick={onClose}>
          关闭
        </Button>
        <Button
          busy={action.running === 'preview'}
          disabled={action.busy}
          onClick={() => void showPreview()}
        >
          {action.running === 'preview' ? '正在计算…' : '预览'}
        </Button>
        <Button
          kind="primary"
          busy={action.running === 'apply'}
          disabled={!previewed}
          onClick={() => previewed && void apply(previewed)}
        >
          确认写入
        </Button>
      </div>
    </MediaDialog>
  )
}

function PreviewSummary({ preview }: { preview: PricingPreview }) {
  const { matched, changed, min, max, samples } = preview
  return (
    <div className="vyr-evidence num grid gap-1 wrap-anywhere" role="status">
      <b>{`命中 ${matched} 条，将修改 ${changed} 条`}</b>
      <p>{changed === 0 ? '没有需要修改的媒体。' : `修改后的售价 ${yuan(min)} 至 ${yuan(max)}`}</p>
      {samples.map(({ id, name, purchase, markup, amount }) => (
        <p key={id} className="soft dense">
          {`${name}：采购价 ${yuan(purchase)}，差价 ${yuan(markup)}，售价 ${yuan(amount)}`}
        </p>
      ))}
    </div>
  )
}

function scopeText({ category, area, enabled }: PricingScope): string {
  const kind = keyOf(MEDIA_CATEGORIES)(category) ? MEDIA_CATEGORIES[category].label : '全部分类'
  const state = enabled === '1' ? '启用' : '停用'
  return `当前筛选：${kind} / ${area || '全部地区'} / ${enabled ? state : '全部状态'}`
}
