import { escapeHtml } from '../kit/escape-html.ts'

const FENCED_CODE = /^```.*\n([\s\S]*?)\n```$/mu
const LIST_ITEM = /^(?:[-*]|\d+\.) /mu
const INLINE = new RegExp(
  [
    /`(?<code>[^`\n]+)`/u,
    /(?<image>!?)\[(?<label>[^\]]*)\]\((?<address>https?:[^\s)]+)\)/u,
    /\*\*\*(?<both>\S.*?)\*\*\*/u,
    /\*\*(?<bold>\S.*?)\*\*(?!\*[^*])/u,
    /\*(?<italic>[^\s*](?:\*\*.+?\*\*|[^*\n])*)\*/u,
    /(?<tag><[a-zA-Z/!?][^>]*>)/u,
    /(?<sign>[<\n])/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gu',
)

/** The Markdown that articles use, for the live preview and the public page alike. */
export function renderMarkdown(markdown: string): string {
  return markdown
    .split(FENCED_CODE)
    .flatMap((piece, index) =>
      index % 2 === 1
        ? `<pre><code>${escapeHtml(piece)}</code></pre>`
        : piece.split(/\n\s*\n/u).map((block) => renderBlock(block.trim())),
    )
    .join('')
}

function renderBlock(block: string): string {
  if (!block || block.startsWith('@[TOC]')) return ''
  if (block === '---') return '<hr>'
  const [, hashes, heading = '', rest = ''] = /^(#{1,6}) (.*)([\s\S]*)/u.exec(block) ?? []
  if (hashes) {
    return `<h${hashes.length}>${inline(heading)}</h${hashes.length}>${renderBlock(rest.trim())}`
  }
  if (block.startsWith('>')) {
    return `<blockquote>${inline(block.replace(/^> ?/gmu, ''))}</blockquote>`
  }
  if (block.search(LIST_ITEM) !== 0) return `<p>${inline(block)}</p>`
  const items = block.split(LIST_ITEM).slice(1)
  const tag = /^\d/u.test(block) ? 'ol' : 'ul'
  return `<${tag}>${items.map((item) => `<li>${inline(item.trim())}</li>`).join('')}</${tag}>`
}

function inline(text: string): string {
  return text.replace(INLINE, (...match) => {
    const found = match.at(-1) as Partial<Record<string, string>>
    const { code, image, label = '', address, both, bold, italic, tag, sign } = found
    if (code) return `<code>${escapeHtml(code)}</code>`
    if (address && image) return `<img src="${escapeHtml(address)}" alt="${escapeHtml(label)}">`
    if (address) return `<a href="${escapeHtml(address)}">${inline(label)}</a>`
    if (both) return `<em><strong>${inline(both)}</strong></em>`
    if (bold) return `<strong>${inline(bold)}</strong>`
    if (italic) return `<em>${inline(italic)}</em>`
    // Markdown takes this for HTML, so a reader never sees it.
    if (tag) return ''
    return sign === '<' ? '&lt;' : '<br>'
  })
}
