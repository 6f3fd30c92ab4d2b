import type { PromotionStatus } from '../../../contracts/website/promotion.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { openHttpsLink } from './open-https-link.ts'

/** The steps that the user takes by hand at each search platform. */
export function PromotionGuides({ guides }: Pick<PromotionStatus, 'guides'>) {
  return (
    <Card title="人工操作引导">
      <ul className="vyr-rows is-tall">
        {guides.map(({ key, name, target, url, steps }) => (
          <li key={key}>
            <div className="w-44 flex-none">
              <b>{name}</b>
              <p className="muted cap">{target}</p>
            </div>
            <ol className="soft dense grid min-w-0 flex-1 gap-1 wrap-anywhere">
              {steps.map((step, index) => (
                <li key={step}>{`${index + 1}. ${step}`}</li>
              ))}
            </ol>
            <IconButton
              icon="external-link"
              label={`打开${name}`}
              onClick={() => openHttpsLink(url)}
            />
          </li>
        ))}
      </ul>
    </Card>
  )
}
