import { classNames } from '../../ui/class-names.ts'
import { useConsumerNotice } from './credit-costs.ts'

/** What the service says about prices, above the controls of a page that spends credits. */
export function CreditPriceNotice({ className = 'cap mb-3' }: { className?: string }) {
  const notice = useConsumerNotice()
  if (!notice) return null
  return (
    <p className={classNames('muted', className)} role="status" data-credit-price-notice>
      {notice}
    </p>
  )
}
