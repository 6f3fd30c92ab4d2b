import { Icon } from '../../ui/Icon.tsx'

const LEGAL_NOTICE =
  '重要须知：本软件仅面向合法合规行业使用，发布内容务必真实有效。禁止夸大宣传、伪造资质报告、冒充权威机构及各类虚假宣传行为。使用须遵守《广告法》及相关法律规定，违规者需自行承担全部法律责任。'

/** Scrolls in one endless line: while one copy leaves, the other follows. */
export function LegalNotice() {
  return (
    <div className="vyr-notice">
      <Icon name="triangle-alert" size={14} />
      <div>
        <p>{LEGAL_NOTICE}</p>
        <p aria-hidden="true">{LEGAL_NOTICE}</p>
      </div>
    </div>
  )
}
