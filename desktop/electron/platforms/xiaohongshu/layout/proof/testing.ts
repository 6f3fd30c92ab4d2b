/** A small note at each point of its proof: "甲", image 0, "乙", image 1, "丙". */
import { XIAOHONGSHU } from '../../../../core/settings/platforms.ts'
import type { XiaohongshuLayoutEvidence, XiaohongshuSourceCertificate } from '../layout-contract.ts'
import { createXiaohongshuLayoutCertificate } from './layout-certificate.ts'
import { captureVerifiedXiaohongshuLayoutEvidence } from './layout-evidence.ts'

export const marker = (index: number) => `VYR配图${'a'.repeat(32)}_${index}`
export const imageKey = (index: number) => `https://${XIAOHONGSHU.previewHosts[0]}/image-${index}`
export const KEYS = [imageKey(0), imageKey(1)]

export const PREPARED = {
  title: '春日 笔记',
  html: `<p>甲</p><p>${marker(0)}</p><p><b>乙</b></p><p>${marker(1)}</p><p>丙</p>`,
  text: '甲乙丙',
  images: [{ marker: marker(0) }, { marker: marker(1) }],
}

export const SOURCE_READBACK = {
  ready: true,
  longFormBound: true,
  bindingValid: true,
  sourceMatches: true,
  matches: false,
  imageKeys: KEYS,
  imageCount: 2,
  markers: [],
  representations: ['local-decoded', 'hosted-decoded'],
  remoteDecoded: false,
}

/** A text, the number of an image, or an item as it stands. */
export type Item = string | number | object

export const CARDS: Item[][] = [
  ['甲', 0],
  ['乙', 1, '丙'],
]

export function shownImage(index: number, changes: object = {}): object {
  const src = `${imageKey(index)}?sign=1`
  const size = { naturalWidth: 10, naturalHeight: 10 }
  return { kind: 'image', src, currentSrc: src, complete: true, ...size, srcset: false, ...changes }
}

export function layoutReadback(bodies = CARDS, cover: object = {}): Record<string, unknown> {
  const toItem = (item: Item) => {
    if (typeof item === 'string') return { kind: 'text', text: item }
    return typeof item === 'number' ? shownImage(item) : item
  }
  const bare = { title: PREPARED.title, author: '', summary: '', decorations: [] }
  const cards = [
    { index: 0, kind: 'cover', ...bare, ...cover },
    ...bodies.map((items, at) => ({ index: at + 1, kind: 'body', items: items.map(toItem) })),
  ]
  return { ready: true, version: 1, complete: true, totalCards: cards.length, cards }
}

export function sourceCertificate(): XiaohongshuSourceCertificate {
  const certified = createXiaohongshuLayoutCertificate(PREPARED, KEYS, SOURCE_READBACK)
  if (!certified.ready) throw new Error(certified.reason)
  return certified.certificate
}

/** Of three cards, the cover included. */
export function layoutEvidence(): XiaohongshuLayoutEvidence {
  const capture = captureVerifiedXiaohongshuLayoutEvidence(sourceCertificate(), layoutReadback())
  if (!capture.ready) throw new Error(capture.reason)
  return capture.evidence
}
