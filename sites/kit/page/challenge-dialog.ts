import { onTrusted, post } from './page-kit.ts'
import { make, part } from './widgets.ts'

/** Ends once a person has passed it, and the site has been told so at `passedPath`. */
export async function challengeDialog(passedPath: string): Promise<void> {
  const dialog = make(`<div role="dialog" class="captcha-container">
    <h2>请完成安全验证</h2>
    <p>拖动滑块完成拼图</p>
    <footer><button class="primary">完成验证</button></footer>
  </div>`)
  document.body.append(dialog)
  await new Promise((resolve) => {
    onTrusted(part(dialog, 'button'), 'click', resolve)
  })
  await post(passedPath, null)
  dialog.remove()
}
