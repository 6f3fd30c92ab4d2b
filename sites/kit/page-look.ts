import { html, raw } from 'hono/html'
import { scriptAddress } from './page-scripts.ts'

export type Html = ReturnType<typeof html> | string

export interface SitePage {
  title: string
  /** What the page shows before any script has run. */
  body?: Html
  /** A file below `sites/`, like "zhihu/page/editor.ts". It runs with all that it imports. */
  script?: string
  /** What the script gets from `pageData()`. */
  data?: unknown
  /** More for the head, such as a site's own style. */
  head?: Html
}

/** A whole page in the look that all stand-ins share. */
export function sitePage({ title, body = '', script, data, head = '' }: SitePage): Html {
  const json = JSON.stringify(data ?? null).replaceAll('<', '\\u003c')
  const scripts = script
    ? `<script type="application/json" id="page-data">${json}</script>
       <script defer src="${scriptAddress(script)}"></script>`
    : ''
  return html`<!doctype html>
    <html lang="zh">
      <head>
        <meta charset="utf-8" />
        <title>${title}</title>
        <link rel="icon" href="data:," />
        ${raw(`<style>${LOOK}</style>`)} ${head} ${raw(scripts)}
      </head>
      <body>
        ${body}
      </body>
    </html>`
}

/** The same as an answer. */
export async function pageReply(page: SitePage, status = 200): Promise<Response> {
  const headers = { 'content-type': 'text/html; charset=utf-8' }
  return new Response(String(await sitePage(page)), { status, headers })
}

// The demo's mark is drawn by the style: it is no part of the text that the client reads, and takes
// no click. The layer lets every rule of a site or an editor library win.
const LOOK = `@layer look {
  html { background: #f4f5f7; color: #1f2329; font: 15px/1.7 system-ui, sans-serif }
  html::after {
    content: '演示站点 · 内容不会发到真实平台';
    position: fixed; right: 12px; bottom: 12px; z-index: 2147483647; pointer-events: none;
    padding: 2px 12px; border-radius: 12px; background: #fff3d6; color: #7a4d00; font-size: 12px;
  }
  body {
    box-sizing: border-box; max-width: 880px; margin: 24px auto; padding: 24px 32px;
    border-radius: 10px; background: #fff; box-shadow: 0 1px 4px #0002;
  }
  h1 { margin: 0 0 16px; font-size: 22px }
  a { color: #1f62d0; text-decoration: none }
  nav { display: flex; flex-wrap: wrap; gap: 4px 20px }
  img { max-width: 100% }
  input, textarea, select, button { box-sizing: border-box; font: inherit }
  input, textarea, select, [contenteditable=true] {
    padding: 7px 12px; border: 1px solid #d0d4da; border-radius: 6px;
  }
  textarea, .wide { width: 100% }
  [contenteditable=true] { min-height: 24px; outline-color: #1f62d0 }
  button {
    padding: 7px 18px; border: 1px solid #d0d4da; border-radius: 6px;
    background: #fff; cursor: pointer;
  }
  button.primary, form button { border-color: #1f62d0; background: #1f62d0; color: #fff }
  button:disabled { opacity: 0.5; cursor: default }
  [role=dialog], .floating {
    position: fixed; top: 80px; left: calc(50% - 240px); z-index: 100; box-sizing: border-box;
    width: 480px; padding: 24px; border: 0; border-radius: 10px;
    background: #fff; box-shadow: 0 0 0 100vmax #0006;
  }
  [role=dialog]::before, .floating::before {
    content: ''; position: fixed; inset: 0; z-index: -1;
  }
  .code { width: 160px; border: 1px dashed; line-height: 160px; text-align: center }
}`
