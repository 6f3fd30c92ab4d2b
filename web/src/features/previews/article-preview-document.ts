import type { Theme } from '../../ui/theme.tsx'

const POLICY = [
  "default-src 'none'",
  'img-src http: https: data:',
  "style-src 'unsafe-inline'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')

/** The whole document of a sandboxed preview. It may load images and nothing else. */
export function buildArticlePreviewDocument(html: string, theme: Theme, compact: boolean): string {
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="referrer" content="no-referrer">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<style>${styleSheet(theme, compact)}</style>
</head>
<body>${html}</body>
</html>`
}

const TOKENS = [
  '--font',
  '--card',
  '--inset',
  '--line',
  '--line-strong',
  '--text',
  '--text-2',
  '--cyan',
]

function styleSheet(theme: Theme, compact: boolean): string {
  // The document sees nothing of the console's styles, so their current values go with it.
  const values = getComputedStyle(document.documentElement)
  const tokens = TOKENS.map((name) => `${name}: ${values.getPropertyValue(name)};`).join(' ')
  return `
:root { color-scheme: ${theme}; ${tokens} }
html { scrollbar-width: thin; scrollbar-color: var(--line-strong) var(--card); }
body {
  max-width: 76ch; margin: 0; padding: ${compact ? '12px 14px' : '20px 24px'};
  background: var(--card); color: var(--text);
  font: 15px/1.85 var(--font); overflow-wrap: anywhere;
}
h1, h2, h3 { margin: 1.4em 0 0.6em; font-weight: 600; line-height: 1.5; }
h1 { font-size: 22px; }
h2 { font-size: 18px; }
h3 { font-size: 16px; }
p, ul, ol, table { margin: 0.8em 0; }
body > :first-child, li > p { margin-top: 0; }
li > p { margin-bottom: 0; }
img { display: block; max-width: 100%; height: auto; margin: 16px 0; border-radius: 8px; }
img[data-preview-pending], img[data-preview-missing] { width: 100%; min-height: 72px; }
img[data-preview-pending] { background: var(--inset); }
img[data-preview-missing] { border: 1px dashed var(--line-strong); }
figure { margin: 16px 0; }
figcaption { color: var(--text-2); font-size: 13px; }
pre { white-space: pre-wrap; }
blockquote { margin: 16px 0; padding-left: 16px; border-left: 3px solid var(--line-strong); color: var(--text-2); }
table { border-collapse: collapse; }
th, td { padding: 6px 12px; border: 1px solid var(--line); }
a { color: var(--cyan); text-decoration: underline; }
`
}
