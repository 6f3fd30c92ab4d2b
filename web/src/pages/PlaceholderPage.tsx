import { Icon } from '../ui/Icon.tsx'

/** Stands where a page is still to come. It takes whatever the route gives to that page. */
export function PlaceholderPage(_props: Record<string, unknown>) {
  return (
    <div className="vyr-empty">
      <span className="vyr-ripple">
        <Icon name="layers" size={24} />
      </span>
      <b>此页面尚未开放</b>
    </div>
  )
}
