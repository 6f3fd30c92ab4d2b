import { useState } from 'react'
import { ConsoleApi } from '../../../../api/index.ts'
import {
  readCustomerMaterials,
  type TrainingCustomerMaterials,
} from '../../../../contracts/monitoring/training.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, Select } from '../../../../ui/controls/Field.tsx'
import { withMaterials } from '../training-form.ts'
import type { ComposerSectionProps } from './composer-section.ts'

/** Fills the form from what a customer has told the service of their brand. */
export function CustomerSection({ training, form, setForm }: ComposerSectionProps) {
  const [last, setLast] = useState<{ of: string; materials: TrainingCustomerMaterials }>()
  const customerUserId = form.customerUserId ?? ''
  const own = last?.of === customerUserId ? last.materials : undefined
  const { busy, running } = training.action

  const load = () =>
    training.runExclusive(`materials:${customerUserId}`, async (step) => {
      const materials = readCustomerMaterials(
        await step(() => ConsoleApi.monitorTrainingCustomerMaterials(customerUserId)),
      )
      setLast({ of: customerUserId, materials })
      const others = own ? undefined : last?.materials
      setForm((typed) => ({ ...withMaterials(typed, materials, others), customerUserId }))
      return `已带入客户「${materials.username}」的品牌事实与知识库资料`
    })
  const appendFact = (fact: string) =>
    setForm({
      ...form,
      sellingPoints: form.sellingPoints ? `${form.sellingPoints}\n${fact}` : fact,
    })

  return (
    <div className="grid grid-cols-1 gap-2">
      <Field
        label="关联名下客户（可选）"
        hint="可带出品牌档案、知识摘要，并直接点击客户已有提问词作为首轮问题。"
      >
        <Select
          value={customerUserId}
          onChange={(event) => setForm({ ...form, customerUserId: event.target.value || null })}
        >
          <option value="">不关联客户（手动录入售前演示品牌）</option>
          {training.customers.map(({ id, username, brandName }) => (
            <option key={id} value={id}>
              {brandName ? `${username} · ${brandName}` : username}
            </option>
          ))}
        </Select>
      </Field>
      <Button
        className="justify-self-start"
        busy={running?.startsWith('materials:')}
        disabled={busy || !customerUserId}
        onClick={load}
      >
        一键带入该客户品牌与知识库资料
      </Button>
      <Offers
        label="点击选择客户已有提问词填入「首轮提问词」："
        offers={own?.questions
          .slice(0, 12)
          .map((question) => ({ label: question, text: question }))}
        onTake={(initialQuestion) => setForm({ ...form, initialQuestion })}
      />
      <Offers
        label="点击追加客户知识条目到「核心卖点与品牌事实」："
        offers={own?.knowledge.slice(0, 8).map(({ title, content }) => ({
          label: `+ ${title}`,
          text: `【${title}】${content.slice(0, 400)}`,
        }))}
        onTake={appendFact}
      />
    </div>
  )
}

interface OffersProps {
  label: string
  offers?: readonly { label: string; text: string }[]
  onTake: (text: string) => void
}

function Offers({ label, offers = [], onTake }: OffersProps) {
  if (offers.length === 0) return null
  return (
    <div className="vyr-actions mt-2 gap-1.5">
      <p className="cap muted w-full">{label}</p>
      {offers.map((offer, index) => (
        <Button
          key={index}
          small
          className="max-w-full"
          title={offer.label}
          onClick={() => onTake(offer.text)}
        >
          <span className="truncate">{offer.label}</span>
        </Button>
      ))}
    </div>
  )
}
