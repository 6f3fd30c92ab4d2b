import { innermost, only, outermost } from '../../../page/elements.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { isUsable, platformText, shown } from './sohu-controls.ts'

const ACKNOWLEDGEMENTS = new Set([
  '我知道了',
  '知道了',
  '知道啦',
  '好的',
  '跳过',
  '关闭',
  '关闭提示',
  '关闭引导',
  '不再提示',
])
/** Title and body are among these, so what holds the editor is never closed. */
const FIELDS = 'input,textarea,select,[contenteditable="true"],iframe,canvas'
const ASKS_FOR_A_DECISION =
  /同意|协议|隐私|条款|授权|付费|支付|购买|扣费|实名|认证|验证|安全|扫码|二维码|手机|短信|密码|登录|发布确认|确认发布|确认发表|提交审核|取消发布|删除|撤回|下线|违规|风险/u

const marks = document as { __vyrSohuClosedAlerts?: WeakSet<Element> }

/** Closes announcements of new features, each once. Whatever asks anything of the user stays. */
export function dismissFeatureAlerts(): void {
  const clicked = (marks.__vyrSohuClosedAlerts ??= new WeakSet())
  for (const alert of outermost(shown(document, '.new-feature-alert,.new-feature-alert-box'))) {
    const control = findClosingControl(alert)
    if (!control || clicked.has(control)) continue
    clicked.add(control)
    control.click()
  }
}

function findClosingControl(alert: HTMLElement): HTMLElement | undefined {
  const text = platformText(alert)
  if (alert.querySelector(FIELDS) || text.length > 600 || ASKS_FOR_A_DECISION.test(text))
    return undefined
  const usable = (selector: string) => shown(alert, selector).filter(isUsable)
  const actions = usable(`${BUTTONS},.new-feature-alert-submit`)
  if (!actions.every((action) => ACKNOWLEDGEMENTS.has(platformText(action)))) return undefined
  return only(innermost(actions.length > 0 ? actions : usable('.new-feature-alert-close-icon')))
}
