import { HtmlRenderer, Parser } from 'commonmark'

const TABLE_OF_CONTENTS = /^@\[TOC\].*$/gmu

/** For the live preview and the public page alike. A line feed breaks the line, as on the platform. */
export function renderMarkdown(markdown: string): string {
  const article = new Parser().parse(markdown.replaceAll(TABLE_OF_CONTENTS, ''))
  return new HtmlRenderer({ softbreak: '<br>' }).render(article)
}
