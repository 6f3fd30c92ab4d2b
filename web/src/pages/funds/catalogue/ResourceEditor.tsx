import { useState, type ReactNode } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { errorMessage } from '../../../api/replies.ts'
import {
  parseAdminMediaResource,
  type AdminMediaResource,
} from '../../../contracts/official-media/catalog.ts'
import { MEDIA_CATEGORIES } from '../../../contracts/official-media/labels.ts'
import { ensure } from '../../../contracts/readers.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { currentOwner } from '../../../session/owner.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { MediaDialog, yuan } from '../media-widgets.tsx'
import {
  computeSalePrice,
  trimMarkup,
  validateResourceDraft,
  type ResourceDraft,
} from './resource-draft.ts'
import type { ResourceSave } from './resource-journal.ts'
import { formOf, ResourceFields } from './ResourceFields.tsx'

interface ResourceEditorProps {
  /** None for a new one. */
  resource: AdminMediaResource | undefined
  save: ResourceSave
  /** Takes the place of the form once the save has begun. */
  notice: ReactNode
  /** The list may no longer show what the service has. */
  onStale: () => void
  onClose: () => void
}

export function ResourceEditor({ save, notice, onStale, onClose, ...props }: ResourceEditorProps) {
  const [resource, setResource] = useState(props.resource)
  const [form, setForm] = useState(() => formOf(resource))
  const [reviewed, setReviewed] = useState<ResourceDraft>()
  const [refusal, setRefusal] = useState('')
  const saving = useAction(NOT_SAID)

  const review = () => {
    try {
      const amount = resource ? computeSalePrice(resource.purchase, form) : form.amount
      ensure(amount !== undefined, '差价无法计算，请检查百分比和固定差价')
      setReviewed(validateResourceDraft({ ...form, amount }, resource?.version))
      setRefusal('')
    } catch (cause) {
      setRefusal(errorMessage(cause))
    }
  }

  const confirm = (draft: ResourceDraft) =>
    saving.run('差价保存结果尚未确认，请核对目录中的售价', async (step, signal) => {
      let current = resource
      // A new price is a request of its own, and the save then needs the version that it made.
      if (resource && draft.amount !== resource.amount) {
        const body = { expectedVersion: resource.version, ...trimMarkup(form) }
        try {
          const reply = await step(() => OfficialMediaApi.saveMarkup(resource.id, body, signal))
          current = parseAdminMediaResource(reply)
          ensure(current.amount === draft.amount, '差价结果与核对金额不一致')
        } finally {
          // Even without an answer the price may be live.
          onStale()
        }
        setResource(current)
      }
      const attempt = {
        actorId: currentOwner().userId,
        resourceId: current?.id ?? null,
        body: { ...draft, expectedVersion: current?.version },
      }
      await step(() => save.start(attempt))
    })

  const error = <InlineMessage text={refusal || saving.error || save.error} ok={false} />
  const backToForm = () => {
    saving.dismiss()
    setReviewed(undefined)
  }

  return (
    <MediaDialog
      title={resource ? '编辑媒体资源' : '新增媒体资源'}
      busy={saving.busy || save.running}
      closeOnBackdrop={false}
      onClose={onClose}
    >
      {save.record && notice}
      {save.record && error}
      {!save.record && reviewed && (
        <Review
          draft={reviewed}
          busy={saving.busy}
          error={error}
          onBack={backToForm}
          onConfirm={() => void confirm(reviewed)}
        />
      )}
      {!save.record && !reviewed && (
        <>
          <ResourceFields resource={resource} form={form} onChange={setForm} />
          <div className="vyr-feedback-actions items-center justify-between">
            <div className="min-w-0 flex-1">{error}</div>
            <Button kind="primary" onClick={review}>
              核对媒体资源
            </Button>
          </div>
        </>
      )}
    </MediaDialog>
  )
}

interface ReviewProps {
  draft: ResourceDraft
  busy: boolean
  error: ReactNode
  onBack: () => void
  onConfirm: () => void
}

function Review({ draft, busy, error, onBack, onConfirm }: ReviewProps) {
  const [checked, setChecked] = useState(false)
  const { name, category, amount, enabled, platform, area, remark } = draft
  return (
    <>
      <div className="vyr-evidence grid gap-1 wrap-anywhere">
        <b>{name}</b>
        <p className="num">
          {dotted(MEDIA_CATEGORIES[category].label, yuan(amount), enabled ? '启用' : '停用')}
        </p>
        <p className="soft dense">{dotted(platform, area)}</p>
        <p className="soft dense">{remark || '未填写说明'}</p>
      </div>
      <Note>调整价格、状态或稿件要求后，用户需重新取得报价。已经提交的订单仍按原报价履约。</Note>
      <CheckBox
        checked={checked}
        disabled={busy}
        onChange={({ target }) => setChecked(target.checked)}
      >
        已核对价格、分类、启用状态及履约能力
      </CheckBox>
      {error}
      <div className="vyr-feedback-actions">
        <Button disabled={busy} onClick={onBack}>
          返回修改
        </Button>
        <Button kind="primary" busy={busy} disabled={!checked} onClick={onConfirm}>
          确认保存媒体
        </Button>
      </div>
    </>
  )
}
