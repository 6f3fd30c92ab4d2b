/*
 * Links to the guide page, at the anchor that the checklist card carries.
 */
import { Link } from 'react-router'
import { Icon } from '../../ui/Icon.tsx'

export function MerchantGuideNextLink() {
  return (
    <Link className="vyr-btn-secondary" to="/guide#checklist">
      上手清单：查看下一步
      <Icon name="arrow-right" />
    </Link>
  )
}
