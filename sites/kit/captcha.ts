import { html } from 'hono/html'
import { CHALLENGE_FRAME_HOST } from '../../desktop/electron/core/settings/outside-services.ts'
import { pageReply } from './page-look.ts'
import type { Site } from './site.ts'

const ADDRESS = `https://${CHALLENGE_FRAME_HOST}/verify`

/** The outside service to which sites send visitors whom they doubt. */
export const captchaService: Site = {
  hosts: [CHALLENGE_FRAME_HOST],
  fetch: ({ url }) => challengePage(new URL(url).searchParams.get('back')),
}

/** A click on "完成验证" passes it. The visitor then gets to `back`, or out of the frame. */
export function challengePage(back: string | null): Promise<Response> {
  return pageReply({
    title: '安全验证',
    body: html`<div class="captcha-container">
      <h1>请完成安全验证</h1>
      <p>拖动滑块完成拼图</p>
      <button class="primary">完成验证</button>
    </div>`,
    script: 'kit/page/challenge.ts',
    data: back,
  })
}

export function challengeAddress(back: string): string {
  return `${ADDRESS}?back=${encodeURIComponent(back)}`
}

/** Covers a page until the challenge in it is passed. */
export const CHALLENGE_FRAME = `
  <iframe id="challenge" class="floating captcha-container" height="340" style="padding: 0"
    src="${ADDRESS}"></iframe>
  <script>
    addEventListener('message', ({ data }) => {
      if (data === 'challenge-passed') document.getElementById('challenge').remove()
    })
  </script>`
