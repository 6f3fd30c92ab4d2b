import { expect, test } from 'vitest'
import { htmlToPlainText } from './plain-text.ts'

test('an article loses its markup, scripts and styles, and is decoded once', () => {
  const html = '<p>甲<SCRIPT>alert(1)</script><style>p{}</style>&amp;lt;&nbsp;&copy;</p>'
  expect(htmlToPlainText(html)).toBe(' 甲&lt; &copy; ')
})
