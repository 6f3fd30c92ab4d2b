import { expect, test } from 'vitest'
import { publishingClick, type ClickArea } from './click-policy.ts'

const area: ClickArea = { platformKey: 'xiaohongshu', width: 1200, height: 900, zoom: 1.25 }
const target = { x: 100, y: 200, width: 40, height: 20 }
const answer = { ready: true, hitTest: true, action: 'submit', target }

test.each([
  ['its centre, zoomed', {}, { x: 150, y: 263 }],
  ['a box that ends at the edge', { target: { ...target, x: 920 } }, { x: 1175, y: 263 }],
  ['with its step', { step: 'primary' }, { x: 150, y: 263, step: 'primary' }],
  ['without a step that is no name', { step: 's'.repeat(81) }, { x: 150, y: 263 }],
])('a target is clicked: %s', (_what, change, point) => {
  expect(publishingClick('submit-target', { ...answer, ...change }, area)).toEqual({
    ...point,
    action: 'submit',
  })
})

test.each([
  ['is not ready', 'submit-target', { ready: 1 }],
  ['is covered', 'submit-target', { hitTest: false }],
  ['does something else', 'submit-target', { action: 'preview' }],
  ['is another step', 'ai-open-target', { action: 'open-declaration', step: 'ai-select' }],
  [
    'is of another platform',
    'douyin-title-target',
    { action: 'douyin-title', step: 'douyin-title' },
  ],
  ['is in no table', 'constructor', { action: undefined }],
  ['reaches over the right edge', 'submit-target', { target: { ...target, x: 921 } }],
  ['reaches over the lower edge', 'submit-target', { target: { ...target, y: 701 } }],
  ['begins left of the window', 'submit-target', { target: { ...target, x: -1 } }],
  ['has no size', 'submit-target', { target: { ...target, width: 0 } }],
  ['is measured in texts', 'submit-target', { target: { ...target, x: '100' } }],
])('a target that %s is not', (_what, command, change) => {
  expect(publishingClick(command, { ...answer, ...change }, area)).toBeUndefined()
})
