import type { ReactNode } from 'react'
import {
  ITEM_ACTION_LABELS,
  SUPPLIER_COMMAND_LABELS,
  SUPPLIER_COMMAND_STATE_LABELS,
} from '../../../contracts/official-media/labels.ts'
import {
  MAX_COMMAND_ATTEMPTS,
  type MediaOrderItem,
  type SupplierCommandRecord,
} from '../../../contracts/official-media/orders.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { MediaLink, yuan } from '../media-widgets.tsx'
import {
  allowedItemActions,
  allowedSupplierCommands,
  supplierCommandBlock,
  type Actor,
} from '../writes/write-rules.ts'
import { ItemReason, ItemStateChip } from './MediaOrderRow.tsx'
import type { Operation } from './OperationForm.tsx'

const COMMAND_TONES = {
  pending: 'warning',
  unknown: 'warning',
  accepted: 'success',
  rejected: 'danger',
} as const

interface OrderItemCardProps {
  item: MediaOrderItem
  actor: Actor
  locked: boolean
  onChoose: (operation: Operation) => void
  /** The form of the chosen operation. */
  children: ReactNode
}

export function OrderItemCard({ item, actor, locked, onChoose, children }: OrderItemCardProps) {
  const heading = dotted(item.mediaName, item.placement?.label, yuan(item.amount))
  return (
    <section className="vyr-card grid gap-2 px-4 py-3 wrap-anywhere" aria-label={heading}>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h3 className="num font-semibold">{heading}</h3>
        <ItemStateChip item={item} />
        <span className="dense ml-auto">
          <MediaLink address={item.publishedUrl}>查看发布链接</MediaLink>
        </span>
      </div>
      <ItemReason item={item} />
      {item.supplierCommands.map((command) => (
        <CommandLine key={command.action} command={command} />
      ))}
      <div className="vyr-actions empty:hidden">
        {allowedItemActions(item, actor).map((action) => (
          <Button
            key={action}
            small
            disabled={locked}
            onClick={() => onChoose({ kind: 'action', item, action })}
          >
            {ITEM_ACTION_LABELS[action]}
          </Button>
        ))}
        {allowedSupplierCommands(item, actor).map((action) => {
          const block = supplierCommandBlock(item, action)
          return (
            <Button
              key={action}
              small
              title={block || undefined}
              disabled={locked || block !== ''}
              onClick={() => onChoose({ kind: 'supplier_command', item, action })}
            >
              {SUPPLIER_COMMAND_LABELS[action] + (block && `（${block}）`)}
            </Button>
          )
        })}
      </div>
      {children}
    </section>
  )
}

function CommandLine({ command }: { command: SupplierCommandRecord }) {
  const { action, state, attempts, reason, lastError } = command
  return (
    <p className="flex flex-wrap items-center gap-x-2">
      <Chip tone={COMMAND_TONES[state]}>
        {dotted(SUPPLIER_COMMAND_LABELS[action], SUPPLIER_COMMAND_STATE_LABELS[state])}
      </Chip>
      <span className="muted cap">
        {dotted(`已提交 ${attempts}/${MAX_COMMAND_ATTEMPTS} 次`, reason, lastError)}
      </span>
    </p>
  )
}
