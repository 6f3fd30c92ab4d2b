import { expect, onTestFinished, test } from 'vitest'
import { SERVICE_ORIGIN_META } from '#bridge/vyr-desktop.ts'
import { evaluationShareUrl, monitorShareUrl } from './share-links.ts'

test('in a browser a link leads to this site, whatever its token holds', () => {
  expect(monitorShareUrl('a/b')).toBe(`${location.origin}/share/monitor/a%2Fb`)
})

test('in the client a link leads to the service that the host names', () => {
  const meta = document.createElement('meta')
  Object.assign(meta, { name: SERVICE_ORIGIN_META, content: 'https://c.example' })
  document.head.append(meta)
  onTestFinished(() => meta.remove())
  expect(evaluationShareUrl('a b')).toBe('https://c.example/share/brand-evaluation/a%20b')
})
